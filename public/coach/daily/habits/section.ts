/** A mark in the card's header: how well the trainee kept their habits in the last seven days. */
import { html, nothing } from 'lit-html'
import { addDays, currentDay } from '../../../../domain/calendar.ts'
import { adherence, adherenceTone } from '../../../../domain/habits.ts'
import { counted } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import type { Section, View } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'

/**
 * Today counts as one of the seven days, hence -6: on the 10th, rows from the 4th onwards are
 * asked for.
 */
const week = reading((card: Card) => {
  const rows = sb.from('daily_habits').select('water,nutrition,sleep,activity').eq('client_email', card.email)
  return rows.gte('date', addDays(currentDay(), -6))
})

export const habitsSection: Section<Card> = {
  id: 'habits',
  view,
  load: week.load,
  follows: true,
  waitsForData: true,
}

function view(card: Card): View {
  // The failure is tested before the rows, so that a failed load offers a retry instead of an
  // empty header or a percentage.
  if (week.failure(card))
    return html`<button @click=${press(() => week.load(card))}>💪 הרגלים: לא נטען ↻</button>`
  const days = week.of(card)
  if (!days) return nothing
  const percent = adherence(days)
  // Compared with null and not by truthiness, because 0% is a real result and must be shown as
  // one.
  if (percent === null) return html`<span>💪 הרגלים: אין דיווח השבוע</span>`
  // The count is the number of rows loaded, so the tooltip tells how many reports the percentage
  // rests on. A good result below stays plain text; other tones become a chip.
  const title = `ב-7 הימים האחרונים (${counted(days.length, 'דיווח אחד', 'דיווחים')})`
  const tone = adherenceTone(percent)
  return html`<span class=${tone === 'good' ? '' : `chip ${tone}`} title=${title}>💪 הרגלים ${percent}%</span>`
}
