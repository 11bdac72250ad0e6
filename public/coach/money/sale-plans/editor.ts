/** The editor for the plans that a coach offers to trainees whose subscription ends. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { type Draft, follow } from '../../../../domain/draft.ts'
import {
  AUDIENCES,
  allPlans,
  isComplete,
  newSalePlan,
  periodLabel,
  readSalePlans,
  type SalePlan,
  type SalePlans,
  storedSalePlans,
} from '../../../../domain/sale-plans.ts'
import { sb } from '../../../backend.ts'
import { editing } from '../../../rows/editing.ts'
import { changePerson } from '../../../rows/latest.ts'
import { newRequestKey } from '../../../rows/once.ts'
import { reading } from '../../../rows/reading.ts'
import { mayDrop } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { checkField, moneyField, numberField, textArea, textField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { recordOf } from '../../../ui/sections.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { accepted } from '../../edit-rights.ts'
import { panel } from '../../state.ts'

/**
 * Edits a coach's subscription plans: a fixed set, extra ones the coach adds, and a payment link.
 * The stored plans are read per opening of the editor, and a draft on top of them takes the
 * changes until they are saved together as one value. Text and flags of a plan are changed in
 * place, while adding and removing replaces the list of extra plans. Throughout, at most one plan
 * may be recommended, which both typing and merging with newly stored plans take care of.
 */
const stored = reading((_opening: object) =>
  sb.from('coaches').select('plans,updated_at').eq('email', panel.coachEmail).one(),
)
const form = editing(stored, ({ plans }) => readSalePlans(plans), { merge: followPlans })

/** The id of the plan that was added last. Its line starts open. */
const lastOf = recordOf((_opening: object) => ({ added: '' }))

/**
 * Gives the id of the first recommended plan, or undefined if there is none.
 */
const recommendedIn = (plans: SalePlans) => allPlans(plans).find(({ featured }) => featured)?.id

/**
 * Updates the draft to newly stored plans. At most one plan may be recommended, so a choice made in this editor
 * replaces one that another device has stored.
 */
function followPlans(draft: Draft<SalePlans>, now: SalePlans): void {
  // Must be read before `follow`, which changes the draft. `opened` holds the plans as the draft
  // began, `typed` what the coach has made of them.
  const [before, chosen] = [draft.opened, draft.typed].map(recommendedIn)
  // If the coach hasn't touched the recommendation, the stored one wins. Say the draft opened with
  // A and another device has stored B: an untouched draft moves to B, but one in which the coach
  // chose C stays with C. Removing the recommendation is a choice as well, so undefined then wins
  // over B.
  const recommended = before === chosen ? recommendedIn(now) : chosen
  follow(draft, now)
  // Sets the flag on every plan, as the merge could otherwise leave two of them recommended. If
  // the chosen plan no longer exists, none is.
  for (const plan of allPlans(draft.typed)) plan.featured = plan.id === recommended
}

export const loadPlansEditor = stored.load

/**
 * Asks the coach only if something was typed; otherwise leaving is allowed at once.
 */
export const mayLeaveEditor = async (opening: object): Promise<boolean> =>
  !form.isTyped(opening) || mayDrop('המסלולים לא נשמרו')

export const editorTab = (opening: object): unknown =>
  stored.view(opening, 'המסלולים לא נטענו', () => editor(opening))

/**
 * Needs a draft for this opening, so it is drawn only through `stored.view`.
 */
function editor(opening: object): TemplateResult {
  const last = lastOf(opening)
  const { typed } = form.draft(opening)!
  const type = (plan: SalePlan, change: Partial<SalePlan>) => {
    // Recommending one plan first clears the flag on all others. Unticking skips this step and
    // leaves no plan recommended.
    if (change.featured) for (const other of allPlans(typed)) other.featured = false
    update(plan, change)
  }
  const remove = ({ id }: SalePlan) =>
    form.type(opening, { extra: typed.extra.filter((plan) => plan.id !== id) })
  const add = () => {
    // The id is noted before the plan joins the list, so that its line is recognised as new when
    // first drawn and starts open.
    last.added = newRequestKey()
    form.type(opening, { extra: [...typed.extra, newSalePlan(last.added)] })
  }
  return html`
    <form class="stack" novalidate @submit=${press(() => savePlans(opening))}>
      <p class="quiet">הגדר מחיר ותיאור לכל מסלול. הלקוחות שלך יראו אותם כשהמנוי שלהם יסתיים.</p>
      ${textField({
        label: '🔗 קישור ביט לתשלום',
        type: 'url',
        placeholder: 'https://www.bitpay.co.il/app/me/…',
        maxLength: 500,
        value: typed.bit_link,
        input: (bit_link) => form.type(opening, { bit_link }),
      })}
      <div class="surface">
        ${typed.fixed.map((plan) => line(plan, type))}
        ${eachRow(typed.extra, (plan) => line(plan, type, { remove, isNew: plan.id === last.added }))}
      </div>
      <button type="button" class="button" @click=${add}>+ הוסף מסלול</button>
      <footer class="buttons"><button class="button main">💾 שמור מסלולים</button></footer>
    </form>`
}

type Typing = (plan: SalePlan, change: Partial<SalePlan>) => void

/**
 * Draws one plan as a fold. `extra` is passed only for plans the coach has added: they get a field
 * for the months and a button to remove them, while the fixed ones have neither. A price of 0
 * reads as not offered, and 0 months as a new plan.
 */
const line = (
  plan: SalePlan,
  type: Typing,
  extra?: { remove(plan: SalePlan): void; isNew: boolean },
): TemplateResult =>
  fold({
    id: `sale-plan-${plan.id}`,
    icon: '📅',
    title: plan.months ? periodLabel(plan.months) : 'מסלול חדש',
    summary: plan.price
      ? html`${inShekels(plan.price)}${plan.featured ? html` · <span class="tone accent">מומלץ</span>` : nothing}`
      : 'לא מוצע',
    startsOpen: extra?.isNew,
    // Zero stands for an empty field in both directions: `|| null` shows a stored 0 as blank, and
    // `?? 0` turns a cleared field back into 0. Clearing the price therefore makes the plan read
    // as not offered.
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
        ${moneyField({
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
        ${choice({
          label: 'מיועד ל',
          chosen: plan.gender,
          choices: AUDIENCES,
          choose: (gender) => type(plan, { gender }),
        })}
        ${checkField({ label: 'מומלץ', value: plan.featured, change: (featured) => type(plan, { featured }) })}
        ${extra ? html`<button type="button" class="button bare danger" @click=${() => extra.remove(plan)}>✕ הסר</button>` : nothing}
      </div>`,
  })

/** Saves the plans. All coaches may do this, even those without editing rights. */
async function savePlans(opening: object): Promise<void> {
  // The single changes are ignored because all plans go into one column, so the whole set is
  // written each time. An unfinished extra plan is left out of what is stored and doesn't block
  // saving the rest.
  const answer = await form.save(opening, (_changes, follows, typed) => {
    typed.extra = typed.extra.filter(isComplete) // the others stay in the form
    return changePerson('coaches', panel.coachEmail, { plans: storedSalePlans(typed) }, follows)
  })
  if (accepted(answer, 'שגיאה בשמירה')) toast('✓ המסלולים נשמרו!')
}
