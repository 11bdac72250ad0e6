/** The bar on top of the panel: whose panel it is, what waits, and on a desk the ways to everything. */
import { html } from 'lit-html'
import { press } from '../../ui/button.ts'
import { draw } from '../../ui/draw.ts'
import { countMark } from '../../ui/nav.ts'
import { bellButton } from '../bell/bell.ts'
import { tokensBalance } from '../credits/credits.ts'
import { panel } from '../state.ts'
import { type ChromeItem, inTopBar } from './items.ts'

export function renderTopBar(): void {
  draw(
    'top-bar',
    html`
    <div class="title grow">
      <h1 class="clip"><span class="brand">ZV</span> ${panel.coachName ? html`— <bdi>${panel.coachName}</bdi>` : 'Coach'}</h1>
      ${panel.coachEmail ? html`<p class="clip quiet"><span class="only-desk">פאנל מאמן · </span>${tokensBalance()}</p>` : ''}
    </div>
    ${inTopBar().map(button)}
    ${bellButton()}`,
  )
}

const button = ({ icon, label, run, count }: ChromeItem) => html`
  <button class="button bare only-desk" @click=${press(run)}>${icon} ${label} ${countMark(count?.())}</button>`
