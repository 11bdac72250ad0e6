/** The round button that leads back to the top of a long page. */
import { html } from 'lit-html'
import { draw } from '../../ui/draw.ts'
import { upIcon } from '../../ui/icons.ts'

const FAR = 220

export function watchScroll(): void {
  let far = false
  const show = () =>
    draw(
      'scroll-top',
      html`<button
        class="button icon scroll-top" title="חזור למעלה" aria-label="חזור למעלה" ?hidden=${!far}
        @click=${() => scrollTo({ top: 0, behavior: 'smooth' })}
      >${upIcon}</button>`,
    )
  const look = () => {
    if (far === scrollY > FAR) return
    far = scrollY > FAR
    show()
  }
  addEventListener('scroll', look, { passive: true })
  look()
}
