/** The trainee's daily cardio target, and a calendar of the year with their workouts and cardio. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Answer, Tables } from '../../../../backend/client/client.ts'
import { addDays, currentDay } from '../../../../domain/calendar.ts'
import { cardioMinutes } from '../../../../domain/cardio.ts'
import { counted, number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { changePerson } from '../../../rows/latest.ts'
import { type Incomplete, parts, reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { changed, update } from '../../../ui/draw.ts'
import { numberField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { recordOf, type Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { trend } from '../../../ui/trend.ts'
import { type Card, watchEditor } from '../../card.ts'
import { accepted, mayChange, requireChange } from '../../edit-rights.ts'
import { changeTrainee } from '../../state.ts'
import './cardio.css'
import { type CardioRow, type WorkoutRow, type YearLog, yearLog } from './year.ts'
import { type ShownYear, yearView } from './year-view.ts'

const LONGEST_TARGET = 300

interface Shown extends ShownYear {
  /** The target typed in the field. Undefined while the field shows the stored one. */
  typed?: number | null
}

/** The shown year, relative to the current one. Kept when another trainee's card opens. */
let leafed = 0
/** Calculated on each call, because a panel may stay open over New Year. */
const shownYear = (): number => new Date().getFullYear() + leafed

const shownOf = recordOf((_card: Card): Shown => ({ day: null, showsYear: false }))

/** One year of a trainee. Viewed years are kept, so that going back to one shows it at once. */
interface CardYear {
  email: string
  year: number
}

const yearsOf = recordOf(({ email }: Card) => {
  const years = new Map<number, CardYear>()
  return (year: number): CardYear => {
    const known = years.get(year) ?? { email, year }
    years.set(year, known)
    return known
  }
})

/** Null if it failed to load. The other one is shown all the same. */
interface Logs {
  cardio: Pick<Tables['daily_cardio']['row'], 'date' | 'seconds' | 'running_since'>[] | null
  workouts: WorkoutRow[] | null
}

const logs = reading(async (of: CardYear): Promise<Answer<Logs> | Incomplete<Logs>> => {
  const { email, year } = of
  const [first, last] = [`${year}-01-01`, `${year}-12-31`]
  const cardio = sb.from('daily_cardio').select('date,seconds,running_since').eq('client_email', email)
  const workouts = sb.from('workout_logs').select('log_date,day_name').eq('client_email', email)
  const [done, trained] = await Promise.all([
    // In early January, the chart of the last seven days begins in December.
    cardio.gte('date', addDays(first, -6)).lte('date', last),
    workouts.gte('log_date', first).lte('log_date', last).order('created_at'),
  ])
  if (done.error && trained.error) return done
  const known = logs.of(of)
  const { part, gathered } = parts()
  return gathered({
    cardio: part('האירובי', done, known?.cardio),
    workouts: part('האימונים', trained, known?.workouts),
  })
})

const yearShownOn = (card: Card): CardYear => yearsOf(card)(shownYear())

/** Returns the known data of the shown year. A running cardio timer counts up to now, as on the trainee's screen. */
function yearOf(card: Card): Pick<Logs, 'workouts'> & { isRead: boolean; cardio: CardioRow[] | null } {
  const shown = yearShownOn(card)
  const read = logs.of(shown)
  if (!read) {
    logs.begin(shown) // a new year has begun since the card was opened
    return { isRead: false, cardio: [], workouts: [] }
  }
  const cardio = read.cardio?.map((day) => ({
    date: day.date,
    minutes: cardioMinutes(day, currentDay(), Date.now()),
  }))
  return { isRead: true, cardio: cardio ?? null, workouts: read.workouts }
}

watchEditor((card) => hasNewTarget(card))

export const cardioSection: Section<Card> = {
  id: 'cardio',
  view(card) {
    const { isRead, cardio } = yearOf(card)
    const target = card.trainee.cardio_daily_min
    const isThisYear = isRead && !leafed
    return fold({
      id: 'cardio',
      icon: '🏃',
      title: 'אירובי ויומן שנה',
      summary: logs.gist(yearShownOn(card), () =>
        isThisYear
          ? html`<b class="num">${cardio ? minutesToday(cardio) : '—'}</b>${target ? ` / ${target}` : ''} דק`
          : nothing,
      ),
      trend: isThisYear && cardio ? trend(lastDays(cardio), 'bars') : nothing,
      editor: true,
      body: () => view(card),
    })
  },
  load(card) {
    const shown = yearShownOn(card)
    return logs.of(shown) ? logs.load(shown) : logs.answer(shown)
  },
  follows: true,
}

function view(card: Card): unknown {
  const { isRead, cardio, workouts } = yearOf(card)
  const shown = yearShownOn(card)
  const target = card.trainee.cardio_daily_min ?? 0
  const log = yearLog(shown.year, target, cardio, workouts)
  const days = () => html`
    <div class="stack log" aria-busy=${!isRead}>
      ${figures(log, cardio && minutesToday(cardio), target)}
      <div class="row year-switch">
        <button class="button icon" aria-label="השנה הקודמת" @click=${() => changeCardioYear(-1, card)}>‹</button>
        <b class="num big">${shown.year}</b>
        <button class="button icon" aria-label="השנה הבאה" @click=${() => changeCardioYear(1, card)}>›</button>
      </div>
      ${yearView(log, shownOf(card))}
    </div>`
  return [
    mayChange(card.email) ? targetForm(card) : nothing,
    // While a year loads, an empty calendar is shown.
    isRead || logs.failure(shown) ? logs.view(shown, 'הטעינה נכשלה', days) : days(),
  ]
}

/** Minutes of the last seven days, today last. */
const lastDays = (cardio: readonly CardioRow[]): number[] =>
  [-6, -5, -4, -3, -2, -1, 0].map((day) => minutesOn(cardio, addDays(currentDay(), day)))

const targetForm = (card: Card): TemplateResult => html`
  <form class="row target" @submit=${press(() => saveCardioTarget(card))}>
    ${numberField({
      label: 'יעד אירובי יומי (דקות)',
      value: targetOf(card) || null,
      placeholder: 'ללא',
      whole: true,
      input: (typed) => update(shownOf(card), { typed }),
    })}
    <button class="button">שמור יעד</button>
  </form>
  <small class="quiet">ריק = לא מוצג למתאמן. אחרת יופיע אצלו שעון שהוא מפעיל ועוצר.</small>`

function targetOf(card: Card): number | null {
  const { typed } = shownOf(card)
  return typed === undefined ? card.trainee.cardio_daily_min : typed
}

/** An empty field and 0 both mean that there is no target. */
const hasNewTarget = (card: Card): boolean => (targetOf(card) || null) !== card.trainee.cardio_daily_min

const minutesOn = (cardio: readonly CardioRow[], day: string) =>
  cardio.find(({ date }) => date === day)?.minutes ?? 0
const minutesToday = (cardio: readonly CardioRow[]) => minutesOn(cardio, currentDay())

function figures(log: YearLog, today: number | null, target: number): TemplateResult {
  const isDone = !!today && today >= target
  return html`
    <div class="figures">
      <div class=${`tile ${isDone ? 'good' : ''}`}><b class="num">${today ?? '—'}${target ? ` / ${target}` : ''} דק</b><span>אירובי היום</span></div>
      <div class="tile"><b class="num">${log.cardioDays ?? '—'}</b><span>ימי אירובי בשנה</span></div>
      <div class="tile"><b class="num">${log.workoutDays ?? '—'}</b><span>ימי אימון בשנה</span></div>
      <div class="tile"><b class="num">${log.minutes === null ? '—' : number(log.minutes)}</b><span>דקות אירובי בשנה</span></div>
    </div>`
}

function changeCardioYear(delta: number, card: Card): void {
  leafed += delta
  shownOf(card).day = null
  void logs.load(yearShownOn(card))
  changed()
}

/** Saves the target. If it is null, the trainee sees no cardio at all. */
async function saveCardioTarget(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  const { typed } = shownOf(card)
  const target = Math.max(0, Math.min(LONGEST_TARGET, Math.trunc(targetOf(card) ?? 0))) || null
  if (!accepted(await changePerson('clients', card.email, { cardio_daily_min: target }, card.trainee))) return
  if (shownOf(card).typed === typed) shownOf(card).typed = undefined
  changeTrainee(card.email, { cardio_daily_min: target })
  toast(target ? `יעד אירובי: ${counted(target, 'דקה אחת', 'דקות')} ליום` : 'האירובי בוטל למתאמן הזה')
}
