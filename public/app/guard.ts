/**
 * Runs on every page of the phone app. Hides and disables links to pages that exist only on the web site, and prevents
 * the sale of credits. A sentence that makes no sense without such a link is marked with `data-with-link`, and hidden with
 * it. Elements that open the credit shop are marked with `data-credit-shop`, which hides them.
 */
import { isBlocked } from './blocked.ts'

/** In ms. */
const SETTLED = 120
let waiting = false

function sweep(): void {
  for (const link of document.querySelectorAll<HTMLAnchorElement>('a[href]')) {
    if (!isBlocked(link.getAttribute('href')!)) continue
    const sentence = link.closest<HTMLElement>('[data-with-link]')
    ;(sentence ?? link).style.setProperty('display', 'none', 'important')
  }
}

/** Panels render much of themselves after loading. Many changes in a row cause a single check. */
function sweepSoon(): void {
  if (waiting) return
  waiting = true
  setTimeout(() => {
    waiting = false
    sweep()
  }, SETTLED)
}

if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', sweep)
else sweep()
new MutationObserver(sweepSoon).observe(document, {
  childList: true,
  subtree: true,
  attributeFilter: ['href'],
})

document.addEventListener(
  'click',
  (event) => {
    const link = (event.target as Element).closest('a[href]')
    if (!link || !isBlocked(link.getAttribute('href')!)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  },
  true,
)

addEventListener('load', sweep)

/** Pages define this function to open the credit shop, sooner or later. In the app it can't be replaced. */
Object.defineProperty(globalThis, 'openTokenShop', {
  get: () => () => alert('רכישת טוקנים אינה זמינה באפליקציה. פנה למנהל המערכת.'),
  set: () => {},
})
