/** The trainee's body over time: weight, body fat, and the day of their highest lean mass. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isBodyFat, latestWeighed, leanMass } from '../../../../domain/body.ts'
import { number } from '../../../../domain/numbers.ts'
import { storeRow } from '../../../rows/latest.ts'
import { askNumber, tell } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { lineChart } from '../../../ui/chart.ts'
import { date, dayMonth } from '../../../ui/dates.ts'
import { fold } from '../../../ui/fold.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { trend } from '../../../ui/trend.ts'
import type { Card } from '../../card.ts'
import { accepted, mayChange, requireChange } from '../../edit-rights.ts'
import { weighInForm } from './weigh-in-form.ts'
import {
  bestCondition,
  latestFat,
  progress,
  putWeighIn,
  TYPE_WORDS,
  typeOn,
  type WeighIn,
  type WeighInType,
} from './weigh-ins.ts'
import './progress.css'

/**
 * Draws a trainee's progress: key figures, a chart, the buttons for a new weigh-in and a report,
 * and a table. These parts work from one list, newest first, that `progress` holds for the card.
 * Body fat added in a table cell is stored first and then put into that same list, so the figures,
 * chart and table can't drift apart.
 */
const IN_CHART = 12
/**
 * Counts rows of every kind, while the chart's limit counts only rows with a weight. The two can
 * therefore cover different stretches of time.
 */
const IN_TABLE = 20

export const progressSection: Section<Card> = {
  id: 'progress',
  jump: '📈 התקדמות',
  view(card) {
    // Before the rows have loaded this is an empty list, so the trend gets no points. The body
    // doesn't rely on it: `progress.view` passes it the loaded rows.
    const weighIns = progress.of(card) ?? []
    const latest = latestWeighed(weighIns)
    return fold({
      id: 'progress',
      icon: '📈',
      title: 'מעקב התקדמות',
      summary: progress.gist(card, () =>
        latest ? html`<b class="num">${number(latest.weight!)}</b> ק"ג` : nothing,
      ),
      trend: trend(chartedWeighIns(weighIns).map(({ weight }) => weight!)),
      editor: true,
      // `view` here is the function further down, not this method: a method's name isn't in scope
      // inside its own body.
      body: () => progress.view(card, 'השקילות לא נטענו', (weighIns) => view(card, weighIns)),
    })
  },
  load: progress.load,
  follows: true,
}

/** The last weigh-ins, oldest first. */
const chartedWeighIns = (weighIns: readonly WeighIn[]): WeighIn[] =>
  weighIns
    .filter(({ weight }) => weight)
    .slice(0, IN_CHART)
    .reverse()

/**
 * Without the right to change this trainee the form is left out, but the report stays, because it
 * only reads.
 */
const view = (card: Card, weighIns: readonly WeighIn[]): unknown => [
  figures(card, weighIns),
  chart(chartedWeighIns(weighIns)),
  html`<div class="buttons weigh-in-buttons">${mayChange(card.email) ? weighInForm(card) : nothing}${reportButton(card, !!weighIns.length)}</div>`,
  weighIns.length ? table(card, weighIns.slice(0, IN_TABLE)) : nothing,
]

/**
 * The report's code is loaded at the first press, so opening a card doesn't wait for it. The
 * button is enabled by any row, even one without a weight, so the report checks again for weights
 * in its period.
 */
const reportButton = (card: Card, hasWeighIns: boolean): TemplateResult => html`
  <button
    class="button" ?disabled=${!hasWeighIns} title=${hasWeighIns ? nothing : 'אין שקילות עדיין'}
    @click=${press(async () => (await import('./report.ts')).openWeighReport(card))}
  >📄 דוח שקילות</button>`

/**
 * Drawing these figures also starts the read of older body fat entries, through `latestFat` and
 * `bestCondition`. Until it arrives, body fat comes from the newest rows and the best condition
 * shows a dash.
 */
function figures(card: Card, weighIns: readonly WeighIn[]): TemplateResult {
  const fat = latestFat(card, weighIns)
  const best = bestCondition(card, weighIns)
  // Zero counts as missing here, like null and undefined, and gives a dash without a unit.
  const kilograms = (value: number | null | undefined) =>
    value ? { value: number(value), unit: 'ק"ג' } : { value: '—' }
  return keyFigures({ ...kilograms(latestWeighed(weighIns)?.weight), label: 'משקל נוכחי', giant: true }, [
    { value: fat ? `${number(fat)}%` : '—', label: '% שומן נוכחי' },
    {
      ...kilograms(best && leanMass(best)),
      label: html`בסט קונדישן${best ? html`<br>${date(best.date)}` : nothing}`,
    },
  ])
}

function chart(points: readonly WeighIn[]): unknown {
  if (!points.length) return nothing
  // Turns 0 into null but keeps one entry for each point, so the values stay aligned with the
  // dates. If no point has body fat, both the fat and the lean mass lines are left out.
  const fat = points.map(({ body_fat_pct }) => body_fat_pct || null)
  return lineChart({
    label: 'משקל',
    points: points.map((weighIn) => dayMonth(weighIn.date)),
    series: [
      { name: 'משקל', unit: 'ק"ג', values: points.map(({ weight }) => weight), filled: true },
      ...(fat.some(Boolean)
        ? [
            { name: '% שומן', unit: '%', values: fat, tone: 'good', second: true },
            { name: 'מסה רזה', unit: 'ק"ג', values: points.map(leanMass), tone: 'warn', dashed: true },
          ]
        : []),
    ],
  })
}

const table = (card: Card, weighIns: readonly WeighIn[]): TemplateResult => html`
  <div class="table weigh-ins">
    <table>
      <thead><tr><th>תאריך</th><th>סוג</th><th>משקל</th><th>% שומן</th><th>מסה רזה</th></tr></thead>
      <tbody>${weighIns.map((weighIn) => row(card, weighIn))}</tbody>
    </table>
  </div>`

function row(card: Card, weighIn: WeighIn): TemplateResult {
  // The type can depend on the circumferences of the same day, so a row without a stored type may
  // turn from home to meeting once those have loaded.
  const type = typeOn(card, weighIn)
  const lean = leanMass(weighIn)
  // Splits at the spaces: the first piece is the icon, and the remaining words are joined again.
  // The label for a home weigh-in gives one icon and two words, so a new label must also start
  // with an icon and a space.
  const [icon, ...word] = TYPE_WORDS[type].split(' ')
  return html`
    <tr>
      <td class="num">${date(weighIn.date)}</td>
      <td>
        <span class=${`chip ${type === 'meeting' ? 'accent' : ''}`} title=${TYPE_WORDS[type]}>
          ${icon}<span class="word">${word.join(' ')}</span>
        </span>
      </td>
      <td>${weighIn.weight ? html`<b class="num">${number(weighIn.weight)}</b> ק"ג` : '—'}</td>
      <td>${bodyFat(card, weighIn, type)}</td>
      <td>${lean ? number(lean) : '—'}</td>
    </tr>`
}

/** Offers to add a missing value in its own cell: at the end of the row, a phone wouldn't show the button. */
function bodyFat(card: Card, weighIn: WeighIn, type: WeighInType): unknown {
  // Body fat from a home weigh-in is marked as an estimate. A stored 0 counts as missing and
  // offers the button instead.
  if (weighIn.body_fat_pct)
    return html`${number(weighIn.body_fat_pct)}%${type === 'home' ? html` <small class="quiet">משוער</small>` : nothing}`
  return mayChange(card.email)
    ? html`<button class="button small" @click=${press(() => quickAddBF(card, weighIn))}>+ %שומן</button>`
    : '—'
}

async function quickAddBF(card: Card, weighIn: WeighIn): Promise<void> {
  // The right is checked again on the press, because the button was drawn earlier.
  if (!requireChange(card.email)) return
  const weight = weighIn.weight ? ` (משקל: ${number(weighIn.weight)} ק"ג)` : ''
  const fat = await askNumber(`הזן % שומן לתאריך ${date(weighIn.date)}:${weight}`, { unit: '%' })
  // Null means that no number was given, so it ends quietly. A number out of range gets a message,
  // and nothing is stored.
  if (fat === null) return
  if (!isBodyFat(fat)) return tell('% שומן לא תקין')
  const change = { body_fat_pct: fat }
  // Finds the row by its id and sends body fat alone, so the weight and notes of that day aren't
  // part of the change.
  const answer = await storeRow('progress_entries', { id: weighIn.id }, change, {
    follows: weighIn,
    newer: (now) => putWeighIn(card, now),
  })
  // The shared list changes only after this check, so a refused value never appears in the table
  // as saved.
  if (!accepted(answer)) return
  putWeighIn(card, answer.data[0]!)
  toast('% שומן נשמר ✓')
}
