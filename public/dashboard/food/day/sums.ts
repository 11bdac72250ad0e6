/** Renders the day's calories and macros in one row, each above its progress towards the target. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { bar } from '../../../ui/progress.ts'
import './sums.css'

interface Sum {
  label: string
  colour: string
  /** Null while today's food isn't known. */
  value: number | null
  /** 0 without a target. */
  target: number
  /** The target in words. */
  note: unknown
  /** How much of the target is reached, in words. Stands beside the bar. */
  reached?: string | undefined
}

export const sumsRow = (sums: readonly Sum[]): TemplateResult => html`
  <div class="day-sums">
    ${sums.map(
      ({ label, colour, value, target, note, reached }) => html`
      <div style=${`--tone: ${colour}`}>
        <small class="quiet">${label}</small>
        <b class="num tone">${value === null ? '—' : number(value)}</b>
        <small class="quiet">${note}</small>
        <div class="way">
          ${reached ? html`<small class="quiet" dir="ltr">${reached}</small>` : nothing}
          ${bar({ label, value: target && value ? value : 0, max: target || 1 })}
        </div>
      </div>`,
    )}
  </div>`
