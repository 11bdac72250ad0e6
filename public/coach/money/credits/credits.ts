/** The coach's AI credits in the top bar, with buttons for their history and the shop. The phone app hides the shop. */
import { html, type TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { coin } from '../../../shared/credits/coin.ts'
import {
  loadBalance,
  openTokenShop,
  refundOpenCharges,
  sellCredits,
  wallet,
} from '../../../shared/credits/wallet.ts'
import { plusIcon } from '../../../ui/icons.ts'
import { later } from '../../../ui/later.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { panel } from '../../state.ts'
import './credits.css'

export async function loadTokens(): Promise<void> {
  await refundOpenCharges()
  await loadBalance(panel.coachEmail)
}

export const tokensBadge = (): TemplateResult => html`
  <button type="button" class="credits-badge" title="היסטוריית שימוש" @click=${openTokenHistory}>
    ${coin} <span>יתרת טוקנים</span> ${balanceShown()} <span aria-hidden="true">🧾</span>
  </button>
  <button
    type="button" class="credits-badge" data-credit-shop title="רכישת טוקנים" aria-label="רכישת טוקנים" @click=${openTokenShop}
  >${plusIcon}</button>`

/** Renders the balance. Yellow and red warn that it may not be enough for the next AI build. */
function balanceShown(): TemplateResult {
  const { balance } = wallet
  const tone = balance === null || balance >= 300 ? '' : balance < 100 ? 'tone bad' : 'tone warn'
  return html`<b class=${`num ${tone}`}>${balance === null ? '—' : number(balance)}</b>`
}

const historyView = later(async () => (await import('./history.ts')).historyView)
const shopView = later(async () => (await import('./shop.ts')).shopView)

/** The history loads again each time it is opened. */
function openTokenHistory(): void {
  const opening = {}
  openSheet({ title: '🧾 היסטוריית טוקנים' }, () => historyView(opening))
}

sellCredits(() => {
  const opening = { close: () => sheet.close() }
  const sheet = openSheet({ title: 'רכישת טוקנים' }, () => shopView(opening))
})
