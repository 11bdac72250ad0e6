/** Shows classes by day: a whole week on wide screens; on phones a strip of days, with one day's classes below it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { atNoon, currentDay } from '../../domain/calendar.ts'
import { longDate, slashedDay, weekdayLetter, weekdays } from './dates.ts'

export interface Slot {
  /** "18:00" */
  time: string
  name: unknown
  /** The colour that the studio chose for this kind of class. */
  color: string
  /** The coach who gives the class, and other details. */
  note?: unknown
  /** The number of booked seats, or a button. */
  end?: unknown
  /** `done`: over. `faded`: hidden, or not available. `mine`: booked by the signed-in user. */
  look?: 'done' | 'faded' | 'mine'
  /** Its details are open beside the calendar. */
  chosen?: boolean
  /** Called for a press anywhere on the class. `end` must then contain no button. */
  open?(): unknown
}

/** Renders one class: as a row in a day, or as a small card in a week. */
export const slot = ({ time, name, color, note, end, look, chosen, open }: Slot): TemplateResult => {
  const kind = `slot ${look ?? ''}`
  const content = html`
    <b class="num time">${time}</b><b class="name">${name}</b>
    ${note ? html`<small>${note}</small>` : nothing}<span class="end">${end ?? nothing}</span>`
  return open
    ? html`<button type="button" class=${kind} style=${`--class-color: ${color}`} aria-current=${!!chosen} @click=${open}>${content}</button>`
    : html`<div class=${kind} style=${`--class-color: ${color}`}>${content}</div>`
}

/** Renders a column for each day, with the content that `column` returns. */
export const weekGrid = (
  days: readonly string[],
  column: (day: string) => unknown,
  today = currentDay(),
): TemplateResult => html`
  <div class="week-grid">
    ${days.map(
      (day) => html`
        <section class=${day === today ? 'today' : ''}>
          <h3>${weekdays[atNoon(day).getDay()]}<b class="num">${slashedDay(day)}</b></h3>
          ${column(day)}
        </section>`,
    )}
  </div>`

interface DayStrip {
  label: string
  days: readonly string[]
  chosen: string
  choose(day: string): void
  /** Returns the colour of the day's dot, or nothing for a day without one. */
  mark?(day: string): 'quiet' | 'good' | undefined
  today?: string
}

/** Renders the days as buttons in one line. Seven fit on a phone; with more, the line scrolls. */
export const dayStrip = ({
  label,
  days,
  chosen,
  choose,
  mark,
  today = currentDay(),
}: DayStrip): TemplateResult => html`
  <div class="day-strip" role="group" aria-label=${label}>
    ${days.map(
      (day) => html`
        <button
          type="button" class=${day === today ? 'today' : ''} aria-pressed=${day === chosen} @click=${() => choose(day)}
        ><span class="unseen">${longDate(day)}</span><span aria-hidden="true">${weekdayLetter(day)}</span><b
          class="num" aria-hidden="true">${atNoon(day).getDate()}</b><i class=${mark?.(day) ?? ''}></i></button>`,
    )}
  </div>`
