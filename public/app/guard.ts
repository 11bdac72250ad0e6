/**
 * Stands in every page of the phone app: links to pages that live on the web site only are hidden and lead
 * nowhere, and no credits are sold. What opens the credit shop carries `data-credit-shop`, which hides it.
 */
import { isBlocked } from './blocked.ts'

const SETTLED = 120
let waiting = false

function sweep(): void {
  for (const link of document.querySelectorAll<HTMLAnchorElement>('a[href]')) {
    if (isBlocked(link.getAttribute('href')!)) link.style.setProperty('display', 'none', 'important')
  }
}

/** Panels draw much of themselves after loading. However many changes come, one look follows. */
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

/** Pages open the credit shop by this name, whenever they bring it. Here it stays what it is. */
Object.defineProperty(globalThis, 'openTokenShop', {
  get: () => () => alert('רכישת טוקנים אינה זמינה באפליקציה. פנה למנהל המערכת.'),
  set: () => {},
})
