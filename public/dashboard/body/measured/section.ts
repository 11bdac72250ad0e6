/** The trainee's body measurements: current weight, best weight, body fat, a chart, and circumferences. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { askNumber } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { lineChart } from '../../../ui/chart.ts'
import { dayMonth } from '../../../ui/dates.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import type { AppSection } from '../../parts.ts'
import { app, type Today } from '../../state.ts'
import { cycle } from '../cycle/cycle.ts'
import { girthForm } from './girth-form.ts'
import { everyWeighIn, newestWeight, progress, type WeighIn, weighIn, weighIns } from './weigh-ins.ts'
import './section.css'

export const bodySection: AppSection = {
  id: 'progress-section',
  view,
  // Once `progress` holds rows, nothing is requested again. Only an unloaded list makes the
  // section wait for an answer.
  load: () => (progress.of(app) ? undefined : progress.answer(app)),
  waitsForData: true,
}

/**
 * `weighIns()` is also empty before the rows load, so the figures must render without them. The
 * circumference form needs at least one known weigh-in.
 */
function view(today: Today): TemplateResult {
  const known = weighIns()
  return html`
    <section id="progress-section" class="stack">
      <div class="card stack">
        ${progress.of(app) ? nothing : progress.view(app, 'המדידות לא נטענו', () => nothing)}
        <div class="now">
          ${figures(known)}
          <button class="button" @click=${press(updateWeight)}>⚖️ עדכן משקל</button>
        </div>
        ${chart(known)}
      </div>
      ${known.length ? girthForm(today) : nothing}
    </section>`
}

/** When cutting, the lowest weight is the best one, otherwise the highest. */
const isCutting = (): boolean => ['cut', 'recomp'].includes(cycle.of(app)?.goal ?? '')

/**
 * The large figure can show a weight even when the list is empty, because `newestWeight` falls
 * back to the trainee's own row.
 */
function figures(weighIns: readonly WeighIn[]): TemplateResult {
  const weight = newestWeight()
  const leading = { value: weight ? number(weight) : '—', label: 'משקל נוכחי (ק"ג)', giant: true }
  if (!weighIns.length) return keyFigures(leading)
  // Undefined until the full history has loaded. The personal best then shows a dash, because a
  // best taken from the limited `weighIns` list could be wrong.
  const every = everyWeighIn()
  // Drops null and zero: 80, null and 78.5 become [80, 78.5]. A zero would otherwise win as the
  // lowest weight.
  const weights = (every ?? []).flatMap(({ weight }) => weight || [])
  // The rows run newest first, so this finds the last measured body fat, even if newer weigh-ins
  // lack one.
  const fat = (every ?? weighIns).find(({ body_fat_pct }) => body_fat_pct)?.body_fat_pct
  // With no weights this is Infinity or -Infinity, so the figure below checks `weights.length`
  // before showing it.
  const mark = isCutting() ? Math.min(...weights) : Math.max(...weights)
  return keyFigures(leading, [
    { value: weights.length ? number(mark) : '—', label: `${isCutting() ? 'שפל' : 'שיא'} אישי (ק"ג)` },
    { value: fat ? `${number(fat)}%` : '—', label: '% שומן' },
  ])
}

const IN_CHART = 12

/**
 * Filters before slicing, so days with only circumferences don't use up any of the 12 places.
 * Reversing puts the oldest point first.
 */
function chart(weighIns: readonly WeighIn[]): unknown {
  const shown = weighIns
    .filter(({ weight }) => weight)
    .slice(0, IN_CHART)
    .reverse()
  if (!shown.length) return nothing
  // Null keeps each body fat value in line with its date. The second series is left out when no
  // shown day has one.
  const fat = shown.map(({ body_fat_pct }) => body_fat_pct || null)
  return lineChart({
    label: 'משקל',
    hasLead: true,
    height: 160,
    points: shown.map(({ date }) => dayMonth(date)),
    series: [
      { name: 'משקל (ק"ג)', unit: 'ק"ג', values: shown.map(({ weight }) => weight), filled: true },
      ...(fat.some(Boolean) ? [{ name: '% שומן', unit: '%', values: fat, tone: 'good', second: true }] : []),
    ],
  })
}

/** Asks for the weight again, with the typed value, until it is stored or the trainee cancels. */
async function updateWeight(): Promise<void> {
  const current = newestWeight()
  const question = current
    ? `משקל נוכחי: ${number(current)} ק"ג\nהזן משקל חדש (ק"ג):`
    : 'הזן את המשקל הנוכחי שלך (ק"ג):'
  // The first question has an empty field. `weighIn` returns false for an invalid, unconfirmed or
  // unstored weight, and the next round offers that same number again.
  for (let answer: number | null = null; ; ) {
    answer = await askNumber(question, { value: answer, unit: 'ק"ג' })
    if (answer === null || (await weighIn(answer))) return
  }
}
