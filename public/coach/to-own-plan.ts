/** Redirects `/coach/?self=1`, the old address of the page where trainees without a coach write their own plan. */
if (new URLSearchParams(location.search).get('self') === '1') location.replace(`/own-plan/${location.search}`)

export {}
