/** The trainee's circumferences: a chart of one, and a table of all with the changes between measurements. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { difference } from '../../../../domain/body.ts'
import { counted, number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { lineChart } from '../../../ui/chart.ts'
import { date, dayMonth } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { selectField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { mayChange, requireChange } from '../../edit-rights.ts'
import { openMeasurementForm } from './form.ts'
import { type Girth, type Measurement, measured, measurementColumns } from './measurements.ts'
import './measurements.css'

/**
 * The heading's summary and the body both come from `measured`, so a change made through
 * `putMeasurement` or a deletion shows in both without loading again.
 */
export const measurementsSection: Section<Card> = {
  id: 'measurements',
  jump: '📏 היקפים',
  view: (card) =>
    fold({
      id: 'measurements',
      icon: '📏',
      title: 'מדידות היקפים',
      summary: measured.gist(card, count),
      editor: true,
      // The inner `view` is the function below, not this property. It gets the loaded rows, newest
      // first.
      body: () => measured.view(card, 'המדידות לא נטענו', (rows) => view(card, rows)),
    }),
  load: measured.load,
  follows: true,
}

/**
 * Needs only the length, so it serves both as the callback for the summary and for the line above
 * the chart.
 */
const count = ({ length }: readonly Measurement[]) =>
  length ? counted(length, 'מדידה אחת', 'מדידות') : 'אין מדידות עדיין'

/**
 * One measurement gives a table but no chart, because a line needs two points. With no rows, the
 * invitation to add the first one appears only for a coach who may edit.
 */
const view = (card: Card, rows: readonly Measurement[]): unknown => [
  html`
      <div class="row">
        <span class="grow quiet">${count(rows)}</span>
        ${mayChange(card.email) ? html`<button class="button" @click=${() => openMeasurementForm(card)}>+ הוסף מדידה</button>` : nothing}
      </div>`,
  rows.length > 1 ? chart(card, rows) : nothing,
  rows.length ? table(card, rows) : nothing,
  !rows.length && mayChange(card.email)
    ? html`<p class="quiet">אין מדידות עדיין — הוסף את הראשונה</p>`
    : nothing,
]

/** The circumference in the chart. Kept when another trainee's card opens. */
let chartedGirth: Girth = 'waist'

/**
 * Draws the circumference in `chartedGirth`. Choosing another sets that variable and calls
 * `changed`, since a plain module variable doesn't render anything by itself.
 */
function chart({ trainee }: Card, rows: readonly Measurement[]): TemplateResult {
  const columns = measurementColumns(trainee)
  // The remembered choice may not exist for this trainee: after hips were charted for a woman, a
  // man's columns have no hips, and the waist is shown instead. `chartedGirth` itself stays at
  // hips, so the next woman's card charts them again.
  const [field, label] =
    columns.find(([girth]) => girth === chartedGirth) ?? columns.find(([girth]) => girth === 'waist')!
  // The rows come newest first, but the chart runs from oldest to newest. `toReversed` copies, so
  // the loaded list keeps its order for the table.
  const taken = rows.toReversed()
  return html`
    ${selectField({
      label: 'גרף התקדמות:',
      value: field,
      choices: columns,
      change: (girth: Girth) => {
        chartedGirth = girth
        changed()
      },
    })}
    ${lineChart({
      label,
      height: 160,
      points: taken.map(({ date }) => dayMonth(date)),
      series: [
        { name: label, values: taken.map((row) => row[field]), unit: 'ס"מ', filled: true, across: true },
      ],
    })}`
}

/**
 * Each cell is compared with the same column one row further down, which is the measurement before
 * it. This depends on the rows being newest first. The oldest row has nothing below it and so
 * shows no changes.
 */
function table(card: Card, rows: readonly Measurement[]): TemplateResult {
  const columns = measurementColumns(card.trainee)
  const may = mayChange(card.email)
  return html`
    <div class="table measured">
      <table>
        <thead><tr><th>תאריך</th>${columns.map(([, label]) => html`<th>${label}</th>`)}<th>הערות</th><th></th></tr></thead>
        <tbody>${rows.map(
          (row, index) => html`
          <tr>
            <th scope="row">${date(row.date)}</th>
            ${columns.map(([girth]) => html`<td>${value(row[girth], rows[index + 1]?.[girth])}</td>`)}
            <td class="quiet note" dir="auto">${row.notes}</td>
            <td>${
              may
                ? html`
              <span class="row">
                <button class="button bare icon" title="ערוך" aria-label="ערוך" @click=${() => openMeasurementForm(card, row)}>✏️</button>
                <button class="button bare icon" title="מחק" aria-label="מחק" @click=${press(() => deleteMeasurement(card, row))}>🗑️</button>
              </span>`
                : nothing
            }</td>
          </tr>`,
        )}</tbody>
      </table>
    </div>`
}

/**
 * Shows a value and its change since the measurement before: 80 and then 82.5 gives "▲ +2.5", and
 * the reverse gives "▼ -2.5", where the minus comes from the number itself.
 */
function value(now: number | null, before: number | null | undefined): unknown {
  if (now === null) return '—'
  // The loose comparison covers undefined, for the oldest row, and null, for a circumference
  // skipped last time. Both give 0, which hides the change. Older rows aren't searched for a
  // value.
  const change = before == null ? 0 : difference(before, now)
  return html`<b class="num">${number(now)}</b>${
    change
      ? html`<small class=${`tone ${change > 0 ? 'good' : 'bad'}`} dir="ltr">${change > 0 ? '▲ +' : '▼ '}${change}</small>`
      : nothing
  }`
}

async function deleteMeasurement(card: Card, { id }: Measurement): Promise<void> {
  if (!requireChange(card.email)) return
  // Asked after the check of rights, so that nobody confirms a deletion that is then refused.
  if (!(await ask('למחוק את המדידה הזו?', { yes: 'מחק', danger: true }))) return
  const answer = await once(sb.from('body_measurements').delete().eq('id', id))
  // When the deletion didn't succeed, the list here may be out of date, so it is loaded again
  // instead of being changed by hand.
  if (!succeeded(answer, 'המדידה כבר נמחקה')) return void measured.load(card)
  // After a success the row is taken out of the loaded list by its id, which spares a request.
  measured.change(card, (rows) => rows.filter((row) => row.id !== id))
  toast('מדידה נמחקה')
}
