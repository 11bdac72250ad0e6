/** The coach's AI credits. */
import { html, type TemplateResult } from 'lit-html'
import { loadBalance, wallet } from '../../shared/credits/wallet.ts'
import { changed } from '../../ui/draw.ts'
import { number } from '../../ui/numbers.ts'
import { panel } from '../state.ts'

/**
 * The redraw waits for the load, so that it can show the new balance.
 */
export async function loadTokens(): Promise<void> {
  await loadBalance(panel.coachEmail)
  changed()
}

/**
 * A dash stands for a balance not known yet, which differs from 0.
 */
export const tokensBalance = (): TemplateResult =>
  html`<span class="quiet">יתרת טוקנים <b class="num">${wallet.balance === null ? '—' : number(wallet.balance)}</b></span>`
