/**
 * The page's loader, `<div id="loader" class="loader">` in its markup, hides when the page is ready. If that takes
 * 14 seconds, the page offers to load again. This stands in the page itself: no script may have come at all.
 */
setTimeout(() => {
  const loader = document.getElementById('loader')
  // Safari before 17.4 has no checkVisibility().
  if (!loader?.getClientRects().length || loader.classList.contains('done')) return
  const text = document.createElement('p')
  text.textContent = '⚠️ הטעינה נכשלה — בדוק חיבור לאינטרנט'
  const again = document.createElement('button')
  again.className = 'button main'
  again.textContent = 'רענן'
  again.onclick = () => location.reload()
  loader.replaceChildren(text, again)
}, 14_000)

export {}
