/** Renders one line at the top of the home screen: today's state in one number, and what a press does. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from '../ui/button.ts'
import { bar } from '../ui/progress.ts'
import './home-line.css'

interface HomeLine {
  id: string
  /** An emoji. */
  icon: string
  /** The main number, followed by its unit. */
  value?: unknown
  unit?: unknown
  /** A few more words after the unit. */
  note?: unknown
  /** The name of the action, at the end of the line. A line that opens another screen has an arrow instead (`on`). */
  end?: string
  on?: boolean
  /** A thin progress bar at the bottom of the line. */
  progress?: { label: string; value: number; max?: number; tone?: string }
  /** For screen readers: says what a press does, where the visible words don't. */
  does?: string
  isLoading?: boolean
  /** Without it, the line is text that can't be pressed. */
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
    ${line.progress ? bar(line.progress) : nothing}`
