/** The row on top of the card: a jump to each part of a long column that wants one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Section } from './section.ts'

export function quickNav(shown: readonly Section[]): TemplateResult | typeof nothing {
  const buttons = shown.filter(({ jump }) => jump)
  if (!buttons.length) return nothing
  return html`
    <nav class="quick-nav" aria-label="ניווט בכרטיס">
      ${buttons.map(({ id, jump }) => html`<button class="chip" @click=${() => jumpTo(id)}>${jump}</button>`)}
    </nav>`
}

const jumpTo = (id: string) => document.getElementById(id)?.scrollIntoView({ behavior: 'smooth' })
