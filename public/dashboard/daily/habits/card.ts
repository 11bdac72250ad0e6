/** Four daily habits to tick off, a mood, and a score for the last seven days. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { addDays } from '../../../../domain/calendar.ts'
import { adherence, adherenceTone, type HabitDay } from '../../../../domain/habits.ts'
import { sb } from '../../../backend.ts'
import { mapAnswer } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { foldCard } from '../../../ui/fold.ts'
import { toast } from '../../../ui/toast.ts'
import { dayRow } from '../../day-row.ts'
import { dayStore } from '../../day-store.ts'
import type { AppSection } from '../../parts.ts'
import './habits.css'

export const habitsCard: AppSection = { id: 'habits-card', view, load: () => habits.load() }

/**
 * The first item of each entry names a field of `HabitDay`, which `satisfies` checks at compile
 * time. `toggleHabit` flips that field, and the length of the list is also the total in `gist`, so
 * a fifth entry would make it 5.
 */
const HABITS = [
  ['water', '💧', 'מים'],
  ['nutrition', '🥗', 'תזונה'],
  ['sleep', '😴', 'שינה'],
  ['activity', '🚶', 'תנועה'],
] as const satisfies readonly (readonly [keyof HabitDay, string, string])[]

/** Stored as 1 to 5, in this order. */
const MOODS = [
  ['😔', 'רע'],
  ['😐', 'ככה ככה'],
  ['🙂', 'בסדר'],
  ['😃', 'טוב'],
  ['🤩', 'מצוין'],
] as const

interface Ticks extends HabitDay {
  mood: number | null
}

interface Week {
  /** Null when nothing is reported today. */
  today: Ticks | null
  /** The reported days among the previous six. */
  before: readonly HabitDay[]
}

/**
 * Used wherever today has no row yet, so the first tap of the day changes one field of a complete
 * set of ticks.
 */
const NONE: Ticks = { water: false, nutrition: false, sleep: false, activity: false, mood: null }

const store = dayStore('daily_habits')

const habits = dayRow<Week>({
  empty: { today: null, before: [] },
  // One query serves both the buttons and the weekly share. Both ends count: for 2026-12-20 it
  // asks for 2026-12-14 up to 2026-12-20, which is seven days.
  async read(key) {
    const { client_email, date } = key
    const answer = await sb
      .from('daily_habits')
      .select('date,water,nutrition,sleep,activity,mood,updated_at')
      .eq('client_email', client_email)
      .gte('date', addDays(date, -6))
      .lte('date', date)
    return mapAnswer(answer, (days): Week => {
      const today = days.find((day) => day.date === date)
      // Runs before the early return, so the store is also told when today has no row yet.
      store.noteVersion(key, today)
      // Compares by identity: without a row for today, `today` is undefined and every row stays in
      // the list.
      const before = days.filter((day) => day !== today)
      if (!today) return { today: null, before }
      // Only the four ticks and the mood may go on. `gist` counts each truthy value except the
      // mood, so a `date` left in here would count as a habit.
      const { date: _, updated_at, ...ticks } = today
      return { today: ticks, before }
    })
  },
  // Sends today's ticks alone. The previous days are there for the percentage and are never
  // written back.
  write: (key, { today }) => store.write(key, today ?? NONE),
})

function view(): TemplateResult {
  const body = () => habits.view('ההרגלים של היום לא נטענו', ticks)
  return foldCard({
    id: 'habits-card',
    icon: '💪',
    title: 'הרגלים היום',
    summary: gist(),
    tools: weekShare(),
    body,
  })
}

/** Today's ticked habits and mood. */
function gist(): unknown {
  if (habits.reading() !== 'read') return habits.reading() === 'failed' ? 'לא נטענו' : ''
  // The mood is taken out before counting, since a number above 0 would pass as a ticked habit.
  // Two ticks and mood 4 show 😃, which is `MOODS[3]`, and 2/4.
  const { mood, ...kept } = habits.values().today ?? NONE
  const count = Object.values(kept).filter(Boolean).length
  return html`${mood ? `${MOODS[mood - 1]?.[0]} ` : nothing}<b class=${count === HABITS.length ? 'tone good' : ''}><bdi dir="ltr">${count}/${HABITS.length}</bdi></b>`
}

function weekShare(): TemplateResult {
  const { today, before } = habits.values()
  // Today joins the calculation once it is reported, so an untouched morning isn't handed over as
  // a day without habits.
  const percent = adherence(today ? [...before, today] : before) ?? 0
  const isKnown = habits.reading() === 'read'
  return html`
    <small class="quiet">היצמדות שבועית</small>
    <b class=${`num big tone ${isKnown ? adherenceTone(percent) : ''}`}>${isKnown ? `${percent}%` : '—'}</b>`
}

function ticks(): TemplateResult {
  const today = habits.values().today ?? NONE
  // Until the row is read, the buttons show `NONE`, which may differ from what is stored. They
  // stay disabled so that no tap builds on it.
  const isKnown = habits.reading() === 'read'
  return html`
    <div class="even">
      ${HABITS.map(
        ([key, icon, label]) => html`
        <button
          type="button" class="habit" aria-pressed=${today[key]} ?disabled=${!isKnown} @click=${press(() => void toggleHabit(key))}
        ><span class="emoji" aria-hidden="true">${icon}</span>${label}</button>`,
      )}
    </div>
    <div class="row">
      <small class="quiet">מצב רוח:</small>
      <div class="even grow">
        ${MOODS.map(
          ([face, name], index) => html`
          <button
            type="button" class="face emoji" aria-label=${name} aria-pressed=${today.mood === index + 1}
            ?disabled=${!isKnown} @click=${press(() => void setHabitMood(index + 1))}
          >${face}</button>`,
        )}
      </div>
    </div>`
}

/** Ticks a habit or takes it back. No tap waits for the connection, so four quick taps tick four habits. */
const toggleHabit = (key: keyof HabitDay): unknown => report((ticks) => ({ ...ticks, [key]: !ticks[key] }))

/** Choosing the same face again clears the mood. */
const setHabitMood = (mood: number): unknown =>
  report((ticks) => ({ ...ticks, mood: ticks.mood === mood ? null : mood }))

/**
 * Takes a function, not finished ticks, so the change is worked out from the week that the row
 * passes in and not from what was last drawn. `before` is carried over unchanged.
 */
async function report(change: (ticks: Ticks) => Ticks): Promise<void> {
  const outcome = await habits.change((week) => ({ ...week, today: change(week.today ?? NONE) }))
  if (outcome !== 'stored') toast('שגיאה בשמירה', 'err')
}
