/** The options of a weight report: the coach chooses a period and a colour, adds a note, and opens the document. */
import { html, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../../domain/address.ts'
import { addDays, currentDay } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { uploadedFile } from '../../../brand/brand.ts'
import { succeeded } from '../../../rows/answers.ts'
import { together } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { bindInput, textArea } from '../../../ui/field.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { openPrintable } from '../../printable.ts'
import { panel } from '../../state.ts'
import { measurementColumns } from '../measurements/measurements.ts'
import { weighReport } from './report-document.ts'
import sheet from './report-paper.css?inline'
import { weighInTypeOf } from './weigh-ins.ts'
import './report.css'

/**
 * Gathers the choices for a weight report in a dialog and turns them into a printable page.
 * `openWeighReport` reads the coach's branding and builds one options object, which `view` draws
 * and changes through `update`, and which `makeWeighReport` reads when the form is submitted.
 * Weigh-ins and circumferences are fetched only at that point, so trying out periods and colours
 * costs no request.
 */
const SWATCHES = [
  ['#83F52C', 'ירוק ניאון'],
  ['#FFFFFF', 'לבן'],
  ['#FF6B00', 'כתום'],
  ['#38BDF8', 'תכלת'],
  ['#FFD700', 'זהב'],
  ['#F472B6', 'ורוד'],
] as const

/**
 * `sheet` is optional because the object must exist before the dialog does: the dialog's draw
 * function closes over it, and the field is filled right after opening. `brand` stays as loaded,
 * while `color` follows the coach's choice.
 */
interface Options {
  sheet?: Dialog
  card: Card
  coachName: string
  app: string
  logo: string
  brand: string
  /** The colour of all text, on a black background. */
  color: string
  /** The period in days. 0: all weigh-ins. */
  days: 0 | 30 | 90
  note: string
}

/**
 * Accepts only # with six hex digits, the form that a colour input works with. "#fff", a colour
 * name, null and undefined all fail.
 */
const isColour = (text: string | null | undefined): text is string => /^#[\da-f]{6}$/i.test(text ?? '')
/**
 * Ignores case because a colour input reports lower case: "#ff6b00" from the picker must still
 * mark the swatch "#FF6B00" as pressed.
 */
const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

export async function openWeighReport(card: Card): Promise<void> {
  const answer = await sb
    .from('coaches')
    .select('name,app_name,logo_url,brand_color')
    .eq('email', panel.coachEmail)
    .maybeOne()
  if (!succeeded(answer, undefined, 'לא נטען')) return
  const { data } = answer
  // A missing or malformed brand colour falls back to the first swatch, so the style attributes
  // and the picker below get a full hex value.
  const brand = isColour(data?.brand_color) ? data.brand_color : SWATCHES[0][0]
  const options: Options = {
    card,
    coachName: data?.name ?? '',
    app: data?.app_name || 'Zorvane',
    logo: uploadedFile(data?.logo_url) ?? new URL('/icons/icon-512.png', location.href).href,
    brand,
    color: brand,
    days: 0,
    note: '',
  }
  options.sheet = openSheet({ title: `📄 דוח שקילות · ${nameOf(card.trainee)}` }, () => view(options))
}

function view(options: Options): TemplateResult {
  const { brand, color } = options
  const pick = (change: Partial<Options>) => update(options, change)
  // Compares the brand colour, not the chosen one: a brand colour outside the list adds one more
  // button, while a colour from the picker adds none.
  const isKnown = SWATCHES.some(([swatch]) => isSame(swatch, brand))
  const swatches = isKnown ? SWATCHES : [...SWATCHES, [brand, 'צבע המותג'] as const]
  return html`
    <form class="stack weigh-report" style=${`--ink: ${color}`} novalidate @submit=${press(() => makeWeighReport(options))}>
      ${choice<Options['days']>({
        label: 'תקופה',
        chosen: options.days,
        choices: [
          [0, 'כל התקופה'],
          [90, '3 חודשים'],
          [30, 'חודש'],
        ],
        choose: (days) => pick({ days }),
      })}
      <div class="field">
        <span class="label">צבע הכיתוב <span class="quiet">(רקע הדוח שחור)</span></span>
        <div class="swatches">
          ${swatches.map(
            ([swatch, name]) => html`
            <button
              type="button" aria-pressed=${isSame(swatch, color)} style=${`--swatch: ${swatch}`}
              @click=${() => pick({ color: swatch })}
            ><i></i>${name}</button>`,
          )}
          <label>
            <input type="color" .value=${color.toLowerCase()} @input=${(event: Event) => pick({ color: (event.target as HTMLInputElement).value })}>
            צבע אחר
          </label>
        </div>
      </div>
      <div class="preview"><b>דוח שקילות</b><span>כך ייראה הכיתוב על רקע שחור</span></div>
      ${textArea({
        label: 'הערה לדוח (אופציונלי)',
        placeholder: 'למשל: ירידה יציבה, ממשיכים באותו קצב עד הפגישה הבאה',
        maxLength: 600,
        ...bindInput(options, 'note', pick),
      })}
      <button class="button main tall">⬇ הפק דוח</button>
      <p class="quiet">הדוח נפתח במסך מלא. "הדפס" ← "שמור כ-PDF"</p>
    </form>`
}

async function makeWeighReport(options: Options): Promise<void> {
  const { card, days } = options
  // Zero days means no limit, yet both queries keep their date filter, so it gets a start before
  // any real entry. With 30 days on 31 March the start is 1 March, and that day is included.
  const from = days ? addDays(currentDay(), -days) : '1900-01-01'
  // Both reads use the same start day, so a circumference row from the day of a fetched weigh-in
  // lies within the range too. The types worked out below depend on that.
  const answer = await together({
    weighIns: sb
      .from('progress_entries')
      .select('date,weight,body_fat_pct,entry_type')
      .eq('client_email', card.email)
      .gte('date', from)
      .order('date'),
    measurements: sb
      .from('body_measurements')
      .select()
      .eq('client_email', card.email)
      .gte('date', from)
      .order('date'),
  })
  if (!succeeded(answer, undefined, 'לא נטען')) return
  const { measurements, weighIns } = answer.data
  // Drops entries whose weight is null or 0, such as those with only body fat. Copying `weight`
  // into the new object also narrows its type to a number, which a plain filter wouldn't do.
  const rows = weighIns.flatMap((weighIn) =>
    weighIn.weight
      ? [{ ...weighIn, weight: weighIn.weight, type: weighInTypeOf(weighIn, measurements) }]
      : [],
  )
  // Returns before the dialog is closed, so the coach can pick a longer period and try again.
  if (!rows.length) return toast('אין שקילות בתקופה הזו', 'err')
  const trainee = nameOf(card.trainee)
  // The trimmed note must come after the spread, or the raw one from the options would win.
  const content = weighReport({
    ...options,
    note: options.note.trim(),
    trainee,
    rows,
    measurements,
    cols: measurementColumns(card.trainee),
  })
  await options.sheet?.close()
  openPrintable({ title: `דוח שקילות — ${trainee}`, content, sheet }, 'דוח שקילות')
}
