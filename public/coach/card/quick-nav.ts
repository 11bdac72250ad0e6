/** The row on top of the card: what can be made for the trainee, and a jump to each part of a long column. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { chatSection } from '../chat/section.ts'
import { checkinsSection } from '../checkins/section.ts'
import { cycleSection } from '../cycle/section.ts'
import { measurementsSection } from '../measurements/section.ts'
import { menuSection } from '../menu/section.ts'
import { progressSection } from '../progress/section.ts'
import { trainingSection } from '../training/section.ts'
import type { Section } from './section.ts'

const jumps = (): readonly (readonly [Section, string])[] => [
  [trainingSection, 'אימון'],
  [menuSection, '🥗 תזונה'],
  [cycleSection, '🔄 סייקל'],
  [progressSection, '📈 התקדמות'],
  [measurementsSection, '📏 היקפים'],
  [chatSection, "💬 צ'אט"],
  [checkinsSection, "📋 צ'ק-אין"],
]

/** Only what is on the card has a button. */
export function quickNav(shown: readonly Section[]): TemplateResult | typeof nothing {
  const buttons = jumps().filter(([section]) => shown.includes(section))
  if (!buttons.length) return nothing
  return html`
    <nav class="quick-nav" aria-label="ניווט בכרטיס">
      ${buttons.map(([{ id }, label]) => html`<button class="chip" @click=${() => jumpTo(id)}>${label}</button>`)}
    </nav>`
}

const jumpTo = (id: string) => document.getElementById(id)?.scrollIntoView({ behavior: 'smooth' })
