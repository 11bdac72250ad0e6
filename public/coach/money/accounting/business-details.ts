/** The form for the business details on receipts, and for the prices of trainees without a price of their own. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { PLAN_MONTHS, readPrices } from '../../../../domain/prices.ts'
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { editing } from '../../../rows/editing.ts'
import { changePerson } from '../../../rows/latest.ts'
import { reading } from '../../../rows/reading.ts'
import { mayDrop } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed, redraw } from '../../../ui/draw.ts'
import { bindChange, bindInput, moneyField, numberField, selectField, textField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'

const TYPES = [
  ['exempt', 'עוסק פטור'],
  ['licensed', 'עוסק מורשה'],
] as const

interface Details {
  biz_type: string
  biz_number: string | null
  biz_address: string | null
  biz_phone: string | null
  vat_rate: number | null
  plan_prices: Record<string, number>
}

/** The state of one opening of the form. */
interface Form {
  mistake?: string | null
  /** The form's own window, if it has one. It closes when the details are saved. */
  window?: Dialog
}

const COLUMNS = 'biz_number,biz_type,biz_address,biz_phone,vat_rate,phone,plan_prices,updated_at'
const DEFAULT_VAT = 18

const detailsOf = (row: Pick<Tables['coaches']['row'], keyof Details | 'phone'>): Details => ({
  biz_type: row.biz_type || 'exempt',
  biz_number: row.biz_number,
  biz_address: row.biz_address,
  biz_phone: row.biz_phone || row.phone,
  vat_rate: row.vat_rate ?? DEFAULT_VAT,
  plan_prices: readPrices(row.plan_prices),
})

const stored = reading(async (_form: Form) => {
  const answer = await sb.from('coaches').select(COLUMNS).eq('email', panel.coachEmail).one()
  if (answer.error) return answer
  knowBusiness(detailsOf(answer.data))
  return answer
})
const details = editing(stored, detailsOf, {
  asStored: (typed) => ({
    ...typed,
    biz_number: typed.biz_number?.trim() || null,
    biz_address: typed.biz_address?.trim() || null,
    biz_phone: typed.biz_phone?.trim() || null,
    vat_rate: typed.vat_rate || DEFAULT_VAT,
  }),
})

/** Updates the panel, so that trainees' cards and the receipt form use the new details. */
function knowBusiness({ plan_prices, biz_number }: Details): void {
  Object.assign(panel, { coachPlanPrices: plan_prices, coachBizNumber: biz_number?.trim() ?? '' })
  changed()
}

export const loadBusinessDetails = stored.load

/** Asks before closing the form if it has unsaved changes. Returns whether it may close. */
export const mayLeaveDetails = async (form: Form): Promise<boolean> =>
  !details.isTyped(form) || mayDrop('פרטי העסק לא נשמרו')

export const businessDetails = (form: Form): TemplateResult =>
  fold({
    id: 'business-details',
    icon: '🏢',
    title: 'פרטי העסק (מודפסים על הקבלה)',
    summary: html`<span class="only-desk">${TYPES.find(([type]) => type === details.draft(form)?.opened.biz_type)?.[1]}</span>`,
    body: () => stored.view(form, 'פרטי העסק לא נטענו', () => fields(form)),
  })

/** Opens the form in its own window, for a coach who is about to issue a receipt. */
export function openBusinessDetails(): void {
  const form: Form = {}
  void stored.load(form)
  form.window = openSheet(
    { title: '🏢 פרטי העסק', note: 'מודפסים על הקבלה', mayClose: () => mayLeaveDetails(form) },
    () => stored.view(form, 'פרטי העסק לא נטענו', () => fields(form), 6),
  )
}

function fields(form: Form): TemplateResult {
  const { typed } = details.draft(form)!
  const type = (change: Partial<Details>) => {
    form.mistake = null
    details.type(form, change)
  }
  return html`
    <form class="stack" novalidate @submit=${press((event: SubmitEvent) => saveBusinessDetails(form, event.currentTarget as HTMLFormElement))}>
      <div class="grid">
        ${selectField({ label: 'סוג עוסק', choices: TYPES, ...bindChange(typed, 'biz_type', type) })}
        ${textField({
          label: 'מספר עוסק / ח.פ. / ת.ז.',
          placeholder: '123456789',
          maxLength: 50,
          error: form.mistake,
          ...bindInput(typed, 'biz_number', type),
        })}
        ${textField({ label: 'כתובת העסק', placeholder: 'רחוב, עיר', maxLength: 200, ...bindInput(typed, 'biz_address', type) })}
        ${textField({
          label: 'טלפון העסק',
          type: 'tel',
          placeholder: '050-0000000',
          maxLength: 50,
          ...bindInput(typed, 'biz_phone', type),
        })}
        ${
          typed.biz_type === 'licensed'
            ? numberField({
                label: 'שיעור מע״מ (%)',
                min: 0,
                max: 100,
                ...bindInput(typed, 'vat_rate', type),
              })
            : nothing
        }
      </div>
      ${panel.canEdit ? priceList(form, typed, type) : nothing}
      <p class="quiet">
        עוסק פטור אינו גובה מע״מ ואינו רשאי להנפיק חשבונית מס — רק קבלה. עוסק מורשה: הקבלה תציג פירוט מע״מ.
      </p>
      <button class=${`button ${form.window ? 'main' : ''}`}>💾 שמור פרטי עסק</button>
    </form>`
}

/** Coaches who may only view can still issue receipts, so the details above are theirs to fill in. */
const priceList = (
  form: Form,
  typed: Details,
  type: (change: Partial<Details>) => void,
): TemplateResult => html`
  <h3>💰 מחירון</h3>
  <p class="quiet">
    המחיר הרגיל לכל סוג מנוי. בכרטיס מתאמן אפשר לקבוע מחיר אחר — והוא זה שיחויב. משמש גם לחידוש האוטומטי.
    מחיר חדש חל מהתקופה הבאה של כל מתאמן: חבילות שכבר נמכרו נשארות במחיר שלהן.
  </p>
  <div class="grid">
    ${Object.keys(PLAN_MONTHS).map((plan) =>
      moneyField({
        label: `${plan} (₪)`,
        whole: true,
        min: 0,
        placeholder: '—',
        value: typed.plan_prices[plan] ?? null,
        input(price) {
          const { [plan]: _, ...others } = details.draft(form)!.typed.plan_prices
          type({ plan_prices: price === null ? others : { ...others, [plan]: price } })
        },
      }),
    )}
  </div>`

async function saveBusinessDetails(form: Form, element: HTMLFormElement): Promise<void> {
  const fail = (mistake: string) => {
    form.mistake = mistake
    redraw()
    // The form is long: the field with the error is at its top, and the button at its bottom.
    element.querySelector<HTMLInputElement>('[aria-invalid="true"]')?.focus()
  }
  if (!details.draft(form)!.typed.biz_number?.trim()) return fail('מספר עוסק הוא שדה חובה על הקבלה')
  // The business's phone, because the form shows the coach's own until there is one.
  const answer = await details.save(form, (changes, follows, { biz_phone }) =>
    changePerson('coaches', panel.coachEmail, { biz_phone, ...changes }, follows),
  )
  const why = refusal(answer)
  if (why !== null) return fail(`שגיאה: ${why}`)
  form.mistake = null
  knowBusiness(detailsOf(answer.data![0]!))
  toast('✓ נשמר — יופיע על הקבלות הבאות')
  await form.window?.close()
}
