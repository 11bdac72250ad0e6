/** A line of the home screen's first surface: how he stands today in one number, and what a press on it does. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from '../ui/button.ts'
import { bar } from '../ui/progress.ts'
import './home-line.css'

interface HomeLine {
  id: string
  /** An emoji. */
  icon: string
  /** The number that leads, and what it counts. */
  value?: unknown
  unit?: unknown
  /** More beside it, in a word or two. */
  note?: unknown
  /** At the line's end: the word for what a press does, or an arrow where it leads on. */
  end?: string
  on?: boolean
  /** A thin bar at its foot: how far he is. */
  way?: { label: string; value: number; max?: number; tone?: string }
  /** Read aloud in place of the line's own words, when these don't tell what a press does. */
  does?: string
  isLoading?: boolean
  /** Without it the line only tells something. */
  go?(): unknown
}

export const homeLine = (line: HomeLine): TemplateResult =>
  line.go
    ? html`<button type="button" id=${line.id} class="home-line" ?disabled=${line.isLoading} @click=${press(line.go)}>${content(line)}</button>`
    : html`<p id=${line.id} class="home-line" role="status">${content(line)}</p>`

const content = (line: HomeLine): TemplateResult => html`
    <i aria-hidden="true">${line.icon}</i>
    <span class="grow">
      ${line.does ? html`<span class="unseen">${line.does}</span>` : nothing}
      ${line.value === undefined ? nothing : html`<b class="num">${line.value}</b>`}
      ${line.unit ? html`<span class="quiet">${line.unit}</span>` : nothing}
      ${line.note ?? nothing}
    </span>
    ${line.end ? html`<span class="end">${line.end}</span>` : nothing}
    ${line.on ? html`<span aria-hidden="true">←</span>` : nothing}
    ${line.way ? bar(line.way) : nothing}`
