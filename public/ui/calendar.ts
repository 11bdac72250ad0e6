/** Classes on their days: a week side by side on a desk; on a phone a strip of days, and one day's classes below it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { _dnoon, todayStr } from '../../domain/calendar.ts'
import { dayAndMonth, longDate, weekdayLetter, weekdays } from './dates.ts'

export interface Slot {
  /** "18:00" */
  time: string
  name: unknown
  /** Of its kind: a class keeps the colour that its studio gave it. */
  color: string
  /** Who gives it, and what else there is to know. */
  note?: unknown
  /** How many places are taken, or a button. */
  end?: unknown
  /** `done`: over. `faded`: hidden, or out of reach. `mine`: booked by who looks at it. */
  look?: 'done' | 'faded' | 'mine'
  /** Stands open beside the calendar. */
  chosen?: boolean
  /** A press anywhere on it; then `end` holds no button. */
  open?(): unknown
}

/** One class: a row of a day, or a small card in a week. */
export const slot = ({ time, name, color, note, end, look, chosen, open }: Slot): TemplateResult => {
  const kind = `slot ${look ?? ''}`
  const content = html`
    <b class="num time">${time}</b><b class="name">${name}</b>
    ${note ? html`<small>${note}</small>` : nothing}<span class="end">${end ?? nothing}</span>`
  return open
    ? html`<button type="button" class=${kind} style=${`--of: ${color}`} aria-current=${!!chosen} @click=${open}>${content}</button>`
    : html`<div class=${kind} style=${`--of: ${color}`}>${content}</div>`
}

/** A column for each day; `column` draws what stands in it. */
export const weekGrid = (
  days: readonly string[],
  column: (day: string) => unknown,
  today = todayStr(),
): TemplateResult => html`
  <div class="week-grid">
    ${days.map(
      (day) => html`
        <section class=${day === today ? 'today' : ''}>
          <h3>${weekdays[_dnoon(day).getDay()]}<b class="num">${dayAndMonth(day)}</b></h3>
          ${column(day)}
        </section>`,
    )}
  </div>`

interface DayStrip {
  label: string
  days: readonly string[]
  chosen: string
  choose(day: string): void
  /** What is on that day: the tone of its dot, or nothing. */
  mark?(day: string): 'quiet' | 'good' | undefined
  today?: string
}

/** Seven days fit a phone; more of them scroll within their line. */
export const dayStrip = ({
  label,
  days,
  chosen,
  choose,
  mark,
  today = todayStr(),
}: DayStrip): TemplateResult => html`
  <div class="day-strip" role="group" aria-label=${label}>
    ${days.map(
      (day) => html`
        <button
          type="button" class=${day === today ? 'today' : ''} aria-pressed=${day === chosen} @click=${() => choose(day)}
        ><span class="unseen">${longDate(day)}</span><span aria-hidden="true">${weekdayLetter(day)}</span><b
          class="num" aria-hidden="true">${_dnoon(day).getDate()}</b><i class=${mark?.(day) ?? ''}></i></button>`,
    )}
  </div>`
