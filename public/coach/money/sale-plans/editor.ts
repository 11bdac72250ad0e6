/** Prices and descriptions of what the coach offers to those who renew. */
import { html, nothing, type TemplateResult } from 'lit-html'
import {
  type Audience,
  newSalePlan,
  periodLabel,
  readSalePlans,
  type SalePlan,
  type SalePlans,
  storedSalePlans,
} from '../../../../domain/sale-plans.ts'
import { sb } from '../../../backend.ts'
import { changePerson } from '../../../rows/latest.ts'
import { reading } from '../../../rows/reading.ts'
import { mayDrop } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { checkField, numberField, textArea, textField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { money } from '../../../ui/numbers.ts'
import { recordOf } from '../../../ui/sections.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { succeeded } from '../../edit-rights.ts'
import { panel } from '../../state.ts'

/** One opening of the editor, filled from what is stored then: it may have been changed on another device. */
const editorOf = recordOf((_opening: object) => ({
  typed: null as SalePlans | null,
  isTouched: false,
  /** The plan that has just been added stands open. */
  added: null as SalePlan | null,
}))

const stored = reading(async (opening: object) => {
  const answer = await sb.from('coaches').select('plans').eq('email', panel.coachEmail).maybeOne()
  if (answer.error) return answer
  const editor = editorOf(opening)
  if (!editor.isTouched) editor.typed = readSalePlans(answer.data?.plans)
  return { data: true, error: null }
})

export const loadPlansEditor = stored.load

export const mayLeaveEditor = async (opening: object): Promise<boolean> =>
  !editorOf(opening).isTouched || mayDrop('המסלולים לא נשמרו')

export const editorTab = (opening: object): unknown =>
  stored.view(opening, 'המסלולים לא נטענו', () => editor(opening, editorOf(opening).typed!))

function editor(opening: object, typed: SalePlans): TemplateResult {
  const record = editorOf(opening)
  const touch = () => {
    record.isTouched = true
    changed()
  }
  const all = [...typed.fixed, ...typed.extra]
  const type = (plan: SalePlan, change: Partial<SalePlan>) => {
    if (change.featured) for (const other of all) other.featured = false
    Object.assign(plan, change)
    touch()
  }
  const remove = (plan: SalePlan) => {
    typed.extra = typed.extra.filter((other) => other !== plan)
    touch()
  }
  const add = () => {
    record.added = newSalePlan()
    typed.extra.push(record.added)
    touch()
  }
  return html`
    <form class="stack" novalidate @submit=${press(() => savePlans(opening, typed))}>
      <p class="quiet">הגדר מחיר ותיאור לכל מסלול. הלקוחות שלך יראו אותם כשהמנוי שלהם יסתיים.</p>
      ${textField({
        label: '🔗 קישור ביט לתשלום',
        type: 'url',
        placeholder: 'https://www.bitpay.co.il/app/me/…',
        maxLength: 500,
        value: typed.bit_link,
        input(bit_link) {
          typed.bit_link = bit_link
          touch()
        },
      })}
      <div class="surface">
        ${typed.fixed.map((plan) => line(`sale-plan-${plan.months}`, plan, type))}
        ${typed.extra.map((plan, place) => line(`sale-plan-extra-${place}`, plan, type, { remove, isNew: plan === record.added }))}
      </div>
      <button type="button" class="button" @click=${add}>+ הוסף מסלול</button>
      <footer class="buttons"><button class="button main">💾 שמור מסלולים</button></footer>
    </form>`
}

type Typing = (plan: SalePlan, change: Partial<SalePlan>) => void

const line = (
  id: string,
  plan: SalePlan,
  type: Typing,
  extra?: { remove(plan: SalePlan): void; isNew: boolean },
): TemplateResult =>
  fold({
    id,
    icon: '📅',
    title: plan.months ? periodLabel(plan.months) : 'מסלול חדש',
    summary: plan.price
      ? html`${money(plan.price)}${plan.featured ? html` · <span class="tone accent">מומלץ</span>` : nothing}`
      : 'לא מוצע',
    asks: extra?.isNew,
    body: () => html`
      <div class="stack">
        ${
          extra
            ? numberField({
                label: 'חודשים',
                whole: true,
                min: 1,
                max: 36,
                placeholder: 'חודשים',
                value: plan.months || null,
                input: (months) => type(plan, { months: months ?? 0 }),
              })
            : nothing
        }
        ${numberField({
          label: 'מחיר (₪)',
          whole: true,
          min: 0,
          placeholder: '0',
          value: plan.price || null,
          input: (price) => type(plan, { price: price ?? 0 }),
        })}
        ${textArea({
          label: 'מה הלקוח מקבל',
          placeholder: 'תאר מה כלול במסלול זה...',
          maxLength: 2000,
          value: plan.desc,
          input: (desc) => type(plan, { desc }),
        })}
        ${choice<Audience>({
          label: 'מיועד ל',
          chosen: plan.gender,
          choices: [
            ['all', '👥 כולם'],
            ['male', '♂ גברים'],
            ['female', '♀ נשים'],
          ],
          choose: (gender) => type(plan, { gender }),
        })}
        ${checkField({ label: 'מומלץ', value: plan.featured, change: (featured) => type(plan, { featured }) })}
        ${extra ? html`<button type="button" class="button bare danger" @click=${() => extra.remove(plan)}>✕ הסר</button>` : nothing}
      </div>`,
  })

/** Every coach may save his own. */
async function savePlans(opening: object, typed: SalePlans): Promise<void> {
  const plans = storedSalePlans(typed)
  if (!succeeded(await changePerson('coaches', panel.coachEmail, { plans }), 'שגיאה בשמירה')) return
  // He may have gone on typing meanwhile.
  editorOf(opening).isTouched = JSON.stringify(storedSalePlans(typed)) !== JSON.stringify(plans)
  toast('✓ המסלולים נשמרו!')
}
