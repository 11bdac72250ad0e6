/** The coach's AI credits. */
import { html, type TemplateResult } from 'lit-html'
import { sb } from '../../backend.ts'
import { number } from '../../ui/numbers.ts'
import { renderTopBar } from '../chrome/top-bar.ts'
import { panel } from '../state.ts'

/** Null until it was read. */
let coachTokens: number | null = null

export async function loadTokens(): Promise<void> {
  const { data, error } = await sb
    .from('coach_tokens')
    .select('balance')
    .eq('coach_email', panel.coachEmail)
    .maybeOne()
  if (error) return
  coachTokens = data?.balance ?? 0
  renderTopBar()
}

export const tokensBalance = (): TemplateResult =>
  html`<span class="quiet">יתרת טוקנים <b class="num">${coachTokens === null ? '—' : number(coachTokens)}</b></span>`
