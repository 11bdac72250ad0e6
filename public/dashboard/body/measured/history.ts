/** Lists the days with a weigh-in or measurements, newest first, at the end of the history tab. */
import { html, type TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { date } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { fold } from '../../../ui/fold.ts'
import type { AppSection } from '../../parts.ts'
import { app } from '../../state.ts'
import { girthFields } from './girths.ts'
import { progress, type WeighIn } from './weigh-ins.ts'

export const measuredDays: AppSection = {
  id: 'measurements-history',
  // Once the entries are read, list is drawn directly, as it brings its own surface. Until then,
  // progress.view stands inside a card.
  view: () => html`
    <section id="measurements-history" class="stack">
      <h2>📏 היסטוריית מדידות</h2>
      ${
        progress.of(app)
          ? list(progress.of(app)!)
          : html`<div class="card">${progress.view(app, 'המדידות לא נטענו', list)}</div>`
      }
    </section>`,
}

const SHOWN_FIRST = 10
/** The date of the open day. */
let openDay: string | null = null

function list(weighIns: readonly WeighIn[]): unknown {
  // An entry without any values isn't a day to list: weight null, body fat null and measurements
  // {} is left out. One measured circumference is enough to keep it.
  const days = weighIns.filter(
    ({ weight, body_fat_pct, measurements }) =>
      weight || body_fat_pct || Object.keys(measurements ?? {}).length,
  )
  if (!days.length) return html`<p class="card quiet">עדיין לא נשמרו מדידות</p>`
  const { shown, more } = firstFew(measuredDays, days, SHOWN_FIRST, 'ימים')
  return [html`<div class="surface">${shown.map(day)}</div>`, more]
}

/**
 * The open state is held here by date instead of in each fold, so at most one day is open: opening
 * a second closes the first, and pressing the open one sets openDay to null.
 */
const day = (weighedIn: WeighIn): TemplateResult =>
  fold({
    id: `measured-${weighedIn.date}`,
    level: 3,
    title: html`<b>${date(weighedIn.date)}</b> <span class="quiet">${words(weighedIn)}</span>`,
    held: {
      isOpen: openDay === weighedIn.date,
      toggle() {
        openDay = openDay === weighedIn.date ? null : weighedIn.date
        changed()
      },
    },
    body: () => girths(weighedIn),
  })

/**
 * Absent or zero values leave no part and no stray separator. A day with circumferences only gives
 * an empty text beside its date.
 */
const words = ({ weight, body_fat_pct }: WeighIn): string =>
  [weight && `משקל: ${number(weight)} ק"ג`, body_fat_pct && `שומן: ${number(body_fat_pct)}%`]
    .filter(Boolean)
    .join(' · ')

/**
 * Shows only the fields that girthFields allows. A day whose only value is for hips is therefore
 * listed, yet shows the empty note if the trainee's gender isn't 'female'.
 */
function girths({ measurements }: WeighIn): TemplateResult {
  const taken = girthFields().filter(([key]) => measurements?.[key])
  if (!taken.length) return html`<p class="quiet">אין נתוני היקפים לתאריך זה</p>`
  return html`
    <dl class="facts">${taken.map(([key, label]) => html`<dt>${label}</dt><dd>${number(measurements![key]!)} ס"מ</dd>`)}</dl>`
}
