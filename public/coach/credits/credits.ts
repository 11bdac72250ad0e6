/** The coach's AI credits. */
import { html, type TemplateResult } from 'lit-html'
import { readBalance } from '../../shared/credits/balance.ts'
import { number } from '../../ui/numbers.ts'
import { renderTopBar } from '../chrome/top-bar.ts'
import { panel } from '../state.ts'

/** Null until it was read. */
let coachTokens: number | null = null

export async function loadTokens(): Promise<void> {
  coachTokens = (await readBalance(panel.coachEmail)) ?? coachTokens
  renderTopBar()
}

export const tokensBalance = (): TemplateResult =>
  html`<span class="quiet">יתרת טוקנים <b class="num">${coachTokens === null ? '—' : number(coachTokens)}</b></span>`
