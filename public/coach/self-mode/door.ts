/** `/coach/?self=1`: a trainee without a coach writes his own plan and menu. He gets a page of his own, not the panel. */
if (new URLSearchParams(location.search).get('self') === '1')
  location.replace(`${new URL('self-mode/', location.href)}${location.search}`)

export {}
