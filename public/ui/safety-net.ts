/**
 * Offers to reload the page if its loader (`<div id="loader" class="loader">`) is still visible after 14 seconds. This
 * script is inlined into the page, because the others may have failed to load.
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
