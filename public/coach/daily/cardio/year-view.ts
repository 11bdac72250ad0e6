/** Renders the calendar: a square for each day, and a line that says what was done on the pressed one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { addDays, currentDay } from '../../../../domain/calendar.ts'
import { redraw, update } from '../../../ui/draw.ts'
import type { YearDay, YearLog } from './year.ts'

const WEEKDAYS = [...'אבגדהוש']

/** Tab reaches one day, and the arrow keys move from there, by this many days. Time runs from right to left. */
const steps: Record<string, number> = { ArrowLeft: 1, ArrowRight: -1, ArrowDown: 7, ArrowUp: -7 }

const SHOWN_FIRST = 3

export interface ShownYear {
  /** The day whose text is shown. */
  day: string | null
  /** Show all twelve months, not only three. */
  showsYear: boolean
}

export function yearView(log: YearLog, shown: ShownYear): TemplateResult {
  const { day: chosen, showsYear } = shown
  const today = currentDay()
  // Show the months up to the current one. In other years, show the last ones.
  const now = log.months.findIndex(({ days }) => days[0]!.date.slice(0, 7) === today.slice(0, 7))
  const last = Math.max(now < 0 ? log.months.length : now + 1, SHOWN_FIRST)
  const months = showsYear ? log.months : log.months.slice(last - SHOWN_FIRST, last)
  const days = months.flatMap((month) => month.days)
  const choose = (date: string) => {
    shown.day = date
    redraw()
  }
  const reached = chosen ?? days.find(({ date }) => date === today)?.date ?? days[0]!.date

  const showYear = () => update(shown, { showsYear: true })

  const move = (event: KeyboardEvent) => {
    const step = steps[event.key]
    if (!step) return
    event.preventDefault()
    const next = addDays(reached, step)
    const square = (event.currentTarget as Element).querySelector<HTMLElement>(`[data-date="${next}"]`)
    if (!square) return
    choose(next)
    square.focus()
  }

  const square = ({ date, text, worked, cardio }: YearDay): TemplateResult => html`
    <button
      class=${`${worked ? 'worked' : ''} ${cardio ?? ''}`} data-date=${date} title=${text} aria-label=${text}
      tabindex=${date === reached ? 0 : -1} aria-pressed=${date === chosen}
      aria-current=${date === today ? 'date' : 'false'} @click=${() => choose(date)}
    ></button>`

  return html`
    <p class="row legend quiet">
      <span><i class="tone good">✓</i> בוצע אימון</span><span><i class="tone bad">♥</i> בוצע אירובי</span>
    </p>
    <p class="day-text" role="status">
      ${days.find(({ date }) => date === chosen)?.text ?? 'לחץ על יום ביומן כדי לראות מה בוצע בו'}
    </p>
    <div class="year" @keydown=${move}>
      ${months.map(
        ({ name, emptyCells, days }) => html`
          <section>
            <h3>${name}</h3>
            <div class="month">
              ${WEEKDAYS.map((letter) => html`<small aria-hidden="true">${letter}</small>`)}
              ${Array.from({ length: emptyCells }, () => html`<span></span>`)}
              ${days.map(square)}
            </div>
          </section>`,
      )}
    </div>
    ${showsYear ? nothing : html`<button class="button bare" @click=${showYear}>כל השנה</button>`}`
}
