/** How the trainee kept his habits this week: a chip in the card's head. */
import { html, type TemplateResult } from 'lit-html'
import { addDays, todayStr } from '../../../domain/calendar.ts'
import { sb } from '../../backend.ts'
import { press } from '../../ui/button.ts'
import { slot } from '../../ui/draw.ts'
import type { Section } from '../../ui/sections.ts'
import type { Card } from '../card/card.ts'
import { adherence, adherenceTone, type HabitDay } from './adherence.ts'

/**
 * Reserves a slot in the card and fills it after the reports have loaded. The loader draws one of
 * three chips: a percentage, a note that nothing was reported, or a button that runs the same
 * loader again.
 */
export const habitsSection: Section<Card> = {
  id: 'habits',
  view: () => slot('habit-adherence-chip', true),
  load: loadHabitAdherence,
}

async function loadHabitAdherence(card: Card): Promise<void> {
  // Today and the six days before it: on the 10th, reports from the 4th onwards.
  const { data } = await sb
    .from('daily_habits')
    .select('water,nutrition,sleep,activity')
    .eq('client_email', card.email)
    .gte('date', addDays(todayStr(), -6))
  const retry = html`<button class="chip" @click=${press(() => loadHabitAdherence(card))}>💪 הרגלים: לא נטען ↻</button>`
  card.draw('habit-adherence-chip', data ? chip(data) : retry)
}

function chip(days: HabitDay[]): TemplateResult {
  // Two reports with 5 of their 8 habits kept give 62.5, shown as 63% in the "warn" tone.
  const percent = adherence(days)
  if (percent === null) return html`<span class="chip">💪 הרגלים: אין דיווח השבוע</span>`
  const title = `ב-7 הימים האחרונים (${days.length} דיווחים)`
  return html`<span class=${`chip ${adherenceTone(percent)}`} title=${title}>💪 הרגלים ${percent}%</span>`
}
