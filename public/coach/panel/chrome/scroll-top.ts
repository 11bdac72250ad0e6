/** The button that scrolls a long page back to its top. */
import { html, type TemplateResult } from 'lit-html'
import { changed } from '../../../ui/draw.ts'
import { upIcon } from '../../../ui/icons.ts'

/** The button appears once the page is scrolled down by more than this, in px. */
const FAR = 220

let isFar = false

export const scrollTop = (): TemplateResult => html`
  <button
    class="scroll-top" title="חזור למעלה" aria-label="חזור למעלה" ?hidden=${!isFar} @click=${() => scrollTo({ top: 0 })}
  >${upIcon}<span class="only-phone">למעלה</span></button>`

export const watchScroll = (): void =>
  addEventListener(
    'scroll',
    () => {
      if (isFar === scrollY > FAR) return
      isFar = scrollY > FAR
      changed()
    },
    { passive: true },
  )
