/** How the trainee kept his habits this week: a mark in the card's head. */
import { html, nothing } from 'lit-html'
import { addDays, todayStr } from '../../../../domain/calendar.ts'
import { adherence, adherenceTone, type HabitDay } from '../../../../domain/habits.ts'
import { sb } from '../../../backend.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf, type Section, type View } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'

const weekOf = recordOf((_card: Card): { days: HabitDay[] | 'loading' | 'failed' } => ({ days: 'loading' }))

export const habitsSection: Section<Card> = { id: 'habits', view, load: loadHabitAdherence }

function view(card: Card): View {
  const { days } = weekOf(card)
  if (days === 'loading') return nothing
  if (days === 'failed')
    return html`<button @click=${press(() => loadHabitAdherence(card))}>💪 הרגלים: לא נטען ↻</button>`
  const percent = adherence(days)
  if (percent === null) return html`<span>💪 הרגלים: אין דיווח השבוע</span>`
  const title = `ב-7 הימים האחרונים (${days.length} דיווחים)`
  const tone = adherenceTone(percent)
  return html`<span class=${`tone ${tone === 'good' ? '' : tone}`} title=${title}>💪 הרגלים ${percent}%</span>`
}

async function loadHabitAdherence(card: Card): Promise<void> {
  const { data } = await sb
    .from('daily_habits')
    .select('water,nutrition,sleep,activity')
    .eq('client_email', card.email)
    .gte('date', addDays(todayStr(), -6))
  weekOf(card).days = data ?? 'failed'
  changed()
}
