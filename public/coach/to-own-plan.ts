/** `/coach/?self=1` is where trainees without a coach write their own plan and menu. That page has moved. */
if (new URLSearchParams(location.search).get('self') === '1') location.replace(`/own-plan/${location.search}`)

export {}
