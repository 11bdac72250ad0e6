/** What the short guide does besides being read: it prints itself, and leads back to its top. */
import { registerServiceWorker } from '../device/service-worker.ts'

/** Further down than this, the top is far. */
const FAR = 400

const printButton = document.getElementById('print')!
printButton.hidden = false
printButton.onclick = () => print()

const toTop = document.getElementById('to-top')!
toTop.onclick = () => scrollTo({ top: 0 }) // smoothly, by the page's sheet
addEventListener('scroll', () => toTop.toggleAttribute('hidden', scrollY <= FAR), { passive: true })

void registerServiceWorker()
