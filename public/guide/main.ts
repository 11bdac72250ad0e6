/** The buttons of the short guide: print, and back to the top. */
import { registerServiceWorker } from '../device/service-worker.ts'

/** Pixels scrolled before the button to the top appears. */
const FAR = 400

const printButton = document.getElementById('print')!
printButton.hidden = false
printButton.onclick = () => print()

const toTop = document.getElementById('to-top')!
toTop.onclick = () => scrollTo({ top: 0 }) // the style sheet makes it smooth
addEventListener('scroll', () => toTop.toggleAttribute('hidden', scrollY <= FAR), { passive: true })

void registerServiceWorker()
