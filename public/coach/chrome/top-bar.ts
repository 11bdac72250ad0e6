/** The bar on top of the panel. */
import { html } from 'lit-html'
import { draw } from '../../ui/draw.ts'
import { bellButton } from '../bell/bell.ts'
import { panel } from '../state.ts'

/** Call it when something that the bar shows has changed: a count, the coach's name. */
export function renderTopBar(): void {
  draw(
    'top-bar',
    html`
    <p class="grow clip"><span class="brand">ZV</span> ${panel.coachName ? html`<b>— ${panel.coachName}</b>` : html`<b>Coach</b>`}
      <span class="quiet only-desk">פאנל מאמן</span></p>
    ${bellButton()}`,
  )
}
