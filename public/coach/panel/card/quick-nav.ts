/** The row on top of the card that stays in sight: what one opens most, and a jump to each part that wants one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { jumpTo } from '../../../ui/fold.ts'
import type { Shown } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'

/** A button that opens something of its own instead of jumping. */
export interface QuickButton {
  label: string
  run(card: Card): unknown
}

export function quickNav(
  card: Card,
  own: readonly QuickButton[],
  shown: readonly Shown<Card>[],
): TemplateResult | typeof nothing {
  const jumps = shown.flatMap(({ section: { id, jump } }) =>
    jump ? { label: jump, run: () => jumpTo(id) } : [],
  )
  const buttons: QuickButton[] = [...own, ...jumps]
  if (!buttons.length) return nothing
  return html`
    <nav class="quick-nav" aria-label="ניווט בכרטיס">
      ${buttons.map(({ label, run }) => html`<button @click=${() => run(card)}>${label}</button>`)}
    </nav>`
}
