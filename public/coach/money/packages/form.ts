/** The form for a trainee's package. Saves only edited fields, because another device may have changed the others. */
import { html, type TemplateResult } from 'lit-html'
import { currentDay, daysBetween } from '../../../../domain/calendar.ts'
import { counted, number } from '../../../../domain/numbers.ts'
import { PACKAGE_MONTHS, packageEnd } from '../../../../domain/packages.ts'
import { sb } from '../../../backend.ts'
import { storeRow } from '../../../rows/latest.ts'
import { requestKeyFor } from '../../../rows/once.ts'
import { changedFields } from '../../../shared/profile/changed-fields.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { dateField, numberField, selectField, textField } from '../../../ui/field.ts'
import { recordOf } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { watchUnsaved } from '../../../ui/unsaved.ts'
import { type Card, cardIsOpen, openCard } from '../../card.ts'
import { accepted, requireEdit } from '../../edit-rights.ts'
import { type Package, panel } from '../../state.ts'
import { changeMoney, money } from '../money.ts'

const FIELDS = [
  'plan_months',
  'start_date',
  'end_date',
  'sessions_total',
  'amount_total',
  'amount_paid',
  'notes',
] as const
type Fields = Pick<Package, (typeof FIELDS)[number]>

/** The edited fields. All others show the stored values. */
const typedOn = recordOf((_card: Card): { fields: Partial<Fields> } => ({ fields: {} }))

function storedFields(bought: Package | null): Fields {
  const start = bought?.start_date ?? currentDay()
  return {
    plan_months: bought?.plan_months ?? 1,
    start_date: start,
    end_date: bought?.end_date ?? packageEnd(currentDay(), bought?.plan_months ?? 1),
    sessions_total: bought?.sessions_total ?? 0,
    amount_total: bought?.amount_total ?? 0,
    amount_paid: bought?.amount_paid ?? 0,
    notes: bought?.notes ?? '',
  }
}

const boughtBy = (card: Card): Package | null => money.of(card)?.package ?? null

/**
 * Returns the form's current values. Event handlers must ask for them: what was rendered may be a frame old, and then
 * lack the length that was chosen just before the start date.
 */
const valuesOf = (card: Card): Fields => ({ ...storedFields(boughtBy(card)), ...typedOn(card).fields })

const changesOf = (card: Card): Partial<Fields> =>
  changedFields(FIELDS, storedFields(boughtBy(card)), withoutDecimals(valuesOf(card)))

/** Drops the decimals of all numbers. */
const withoutDecimals = (typed: Fields): Fields => ({
  ...typed,
  sessions_total: Math.trunc(typed.sessions_total ?? 0),
  amount_total: Math.trunc(typed.amount_total ?? 0),
  amount_paid: Math.trunc(typed.amount_paid ?? 0),
})

watchUnsaved({
  isUnsaved: () => cardIsOpen() && !!money.of(openCard()) && Object.keys(changesOf(openCard())).length > 0,
})

export function packageForm(card: Card): TemplateResult {
  const bought = boughtBy(card)
  const values = valuesOf(card)
  const type = (change: Partial<Fields>) => {
    const typed = typedOn(card)
    typed.fields = { ...typed.fields, ...change }
    changed()
  }
  const amount = (
    field: 'sessions_total' | 'amount_total' | 'amount_paid',
    label: string,
    placeholder = '0',
    hint?: unknown,
  ) =>
    numberField({
      label,
      placeholder,
      hint,
      whole: true,
      money: field !== 'sessions_total',
      min: 0,
      value: values[field],
      input: (value) => type({ [field]: value }),
    })
  return html`
    <form class="stack" novalidate @submit=${press(() => saveClientPackage(card))}>
      <div class="grid package-fields">
        ${selectField({
          label: 'מסלול (חודשים)',
          value: values.plan_months,
          choices: lengths(values.plan_months ?? 1),
          change: (plan_months) => type({ plan_months }),
        })}
        ${dateField({
          label: 'תאריך התחלה',
          value: values.start_date,
          change: (start) =>
            type({
              start_date: start || null,
              ...(start ? { end_date: packageEnd(start, valuesOf(card).plan_months ?? 1) } : {}),
            }),
        })}
        ${dateField({
          label: 'תאריך סיום',
          value: values.end_date,
          hint: lastsFor(values),
          change: (end) => type({ end_date: end || null }),
        })}
        ${amount('sessions_total', 'מספר פגישות בחבילה', '0 = ללא הגבלה', meetingsWith(values, bought))}
        ${amount('amount_total', 'מחיר חבילה (₪)')} ${amount('amount_paid', 'שולם עד כה (₪)')}
      </div>
      ${textField({
        label: 'הערות',
        placeholder: 'הערה אופציונלית',
        value: values.notes,
        input: (notes) => type({ notes }),
      })}
      <div class="buttons"><button class="button">${bought ? 'עדכן חבילה' : 'צור חבילה'}</button></div>
    </form>`
}

/** Says how many days the dates cover, because changing the plan's length doesn't change the end date. */
function lastsFor({ plan_months, start_date, end_date }: Fields): unknown {
  if (!start_date || !end_date) return undefined
  if (end_date < start_date) return html`<span class="tone warn">הסיום לפני ההתחלה</span>`
  const days = counted(daysBetween(start_date, end_date), 'יום אחד', 'ימים')
  const end = packageEnd(start_date, plan_months ?? 1)
  return end === end_date
    ? `המתאמן יקבל ${days}`
    : html`<span class="tone warn">המתאמן יקבל ${days}. לפי המסלול הסיום ב-${date(end)}</span>`
}

/** Says how many meetings will be left. Those already held still count after the package is renewed. */
function meetingsWith({ sessions_total }: Fields, bought: Package | null): unknown {
  const total = Math.trunc(sessions_total ?? 0)
  if (!total) return 'למתאמן יהיו פגישות ללא הגבלה'
  const used = bought?.sessions_used ?? 0
  const left = Math.max(0, total - used)
  const heldText = used ? ` (${counted(used, 'אחת כבר נערכה', 'כבר נערכו')})` : ''
  if (!left) return html`<span class="tone warn">למתאמן לא יישארו פגישות${heldText}</span>`
  return `למתאמן ${left === 1 ? 'תהיה פגישה אחת' : `יהיו ${number(left)} פגישות`}${heldText}`
}

/** Returns the lengths to choose from: the usual ones, and the stored one if it is different. */
const lengths = (stored: number): readonly (readonly [number, string])[] =>
  PACKAGE_MONTHS.some(([months]) => months === stored)
    ? PACKAGE_MONTHS
    : [...PACKAGE_MONTHS, [stored, `${stored} חודשים`]]

async function saveClientPackage(card: Card): Promise<void> {
  if (!requireEdit()) return
  const bought = boughtBy(card)
  const typed = typedOn(card)
  const { fields } = typed
  const row = withoutDecimals(valuesOf(card))
  if (!row.start_date || !row.end_date) return toast('חסרים תאריכים', 'err')
  const change = changesOf(card)
  if (bought && !Object.keys(change).length) return toast('✓ חבילה נשמרה!')
  const answer = await (bought
    ? storeRow('client_packages', { id: bought.id }, change, { follows: bought })
    : create(card, row))
  if (!accepted(answer)) return
  const saved = answer.data[0]!
  // Keep what was typed since.
  if (typed.fields === fields) typed.fields = {}
  changeMoney(card, () => ({ package: saved }))
  // A new package is stored only if there was none. If another device was faster, its package came back.
  const isAnother = !bought && FIELDS.some((field) => (saved[field] ?? '') !== (row[field] ?? ''))
  if (isAnother) toast('כבר נוצרה חבילה למתאמן הזה ממכשיר אחר — זו החבילה השמורה', 'err', { seconds: 6 })
  else toast('✓ חבילה נשמרה!')
}

/** Creates the trainee's first package. Its key is the same on all devices, so there can't be two. */
const create = ({ email }: Card, row: Fields) =>
  sb
    .from('client_packages')
    .insert({
      ...row,
      client_email: email,
      coach_email: panel.coachEmail,
      entry: requestKeyFor(`first package ${panel.coachEmail} ${email}`),
    })
    .returning()
