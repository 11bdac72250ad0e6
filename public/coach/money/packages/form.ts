/** The form for a trainee's package. Saves only edited fields, because another device may have changed the others. */
import { html, type TemplateResult } from 'lit-html'
import { addMonths, currentDay, daysBetween } from '../../../../domain/calendar.ts'
import { changedFields, type Draft, follow } from '../../../../domain/draft.ts'
import { counted, number } from '../../../../domain/numbers.ts'
import { PACKAGE_MONTHS, paidFor } from '../../../../domain/packages.ts'
import { sb } from '../../../backend.ts'
import { editing } from '../../../rows/editing.ts'
import { storeRow } from '../../../rows/latest.ts'
import { requestKeyFor } from '../../../rows/once.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { bindChange, bindInput, dateField, numberField, selectField, textField } from '../../../ui/field.ts'
import { toast } from '../../../ui/toast.ts'
import { watchUnsaved } from '../../../ui/unsaved.ts'
import { type Card, cardIsOpen, openCard } from '../../card.ts'
import { accepted, requireEdit } from '../../edit-rights.ts'
import { changeMoney, money } from '../../money.ts'
import { type Package, panel } from '../../state.ts'

type Fields = Pick<
  Package,
  'plan_months' | 'start_date' | 'end_date' | 'sessions_total' | 'amount_total' | 'amount_paid' | 'notes'
>

const fieldsOf = (bought: Package | null): Fields => ({
  plan_months: bought?.plan_months ?? 1,
  start_date: bought?.start_date ?? null,
  end_date: bought?.end_date ?? null,
  sessions_total: bought?.sessions_total ?? 0,
  amount_total: bought?.amount_total ?? 0,
  amount_paid: bought ? paidFor(bought) : 0,
  notes: bought?.notes ?? '',
})

const endOf = ({ start_date, plan_months }: Fields) => addMonths(start_date || currentDay(), plan_months ?? 1)

/**
 * Fills in dates that nobody has typed. They aren't in the draft, so a form that stays open overnight shows the new day, and the end
 * of a new package follows its start and its length.
 */
const withDates = (typed: Fields, stored: Package | null): Fields => ({
  ...typed,
  start_date: typed.start_date ?? currentDay(),
  end_date: typed.end_date ?? (stored ? addMonths(currentDay(), stored.plan_months ?? 1) : endOf(typed)),
})

/** Drops the decimals of all numbers. */
const asStored = (typed: Fields): Fields => ({
  ...typed,
  sessions_total: Math.trunc(typed.sessions_total ?? 0),
  amount_total: Math.trunc(typed.amount_total ?? 0),
  amount_paid: Math.trunc(typed.amount_paid ?? 0),
})

const bought = {
  of: (card: Card) => money.of(card)?.package,
  change: (card: Card, next: (now: Package | null) => Package | null) =>
    changeMoney(card, (now) => ({ package: next(now.package) })),
  load: money.load,
  lastFailure: money.lastFailure,
}
const form = editing(bought, fieldsOf, { asStored, merge: followPackage })

/** An end that the form calculated from a new start is calculated again: another device may have changed the plan. */
function followPackage(draft: Draft<Fields>, stored: Fields): void {
  const { opened, typed } = draft
  const isCalculated =
    typed.start_date !== opened.start_date && (typed.end_date ?? endOf(typed)) === endOf(typed)
  follow(draft, stored)
  if (isCalculated) draft.typed.end_date = endOf(draft.typed)
}

watchUnsaved({ isUnsaved: () => cardIsOpen() && form.isTyped(openCard()) })

export function packageForm(card: Card): TemplateResult {
  const stored = bought.of(card) ?? null
  const values = withDates(form.draft(card)!.typed, stored)
  const type = (change: Partial<Fields>) => form.type(card, change)
  const amount = (
    name: 'sessions_total' | 'amount_total' | 'amount_paid',
    label: string,
    placeholder = '0',
    hint?: unknown,
  ) =>
    numberField({
      label,
      placeholder,
      hint,
      whole: true,
      money: name !== 'sessions_total',
      min: 0,
      ...bindInput(values, name, type),
    })
  return html`
    <form class="stack" novalidate @submit=${press(() => saveClientPackage(card))}>
      <div class="grid package-fields">
        ${selectField({
          label: 'מסלול (חודשים)',
          choices: PACKAGE_MONTHS,
          unknown: `${values.plan_months} חודשים`,
          ...bindChange(values, 'plan_months', type),
        })}
        ${dateField({
          label: 'תאריך התחלה',
          yearless: 'last unless soon',
          value: values.start_date,
          change: (start) =>
            type({
              start_date: start,
              ...(start && {
                end_date: stored ? endOf({ ...form.draft(card)!.typed, start_date: start }) : null,
              }),
            }),
        })}
        ${dateField({
          label: 'תאריך סיום',
          yearless: 'next unless recent',
          hint: lastsFor(values),
          ...bindChange(values, 'end_date', type),
        })}
        ${amount('sessions_total', 'מספר פגישות בחבילה', '0 = ללא הגבלה', meetingsWith(values, stored))}
        ${amount('amount_total', 'מחיר חבילה (₪)')} ${amount('amount_paid', 'שולם עד כה (₪)')}
      </div>
      ${textField({ label: 'הערות', placeholder: 'הערה אופציונלית', ...bindInput(values, 'notes', type) })}
      <div class="buttons"><button class="button">${stored ? 'עדכן חבילה' : 'צור חבילה'}</button></div>
    </form>`
}

/** Says how many days the dates cover, because changing a stored package's length doesn't change its end date. */
function lastsFor(typed: Fields): unknown {
  const { start_date, end_date } = typed
  if (!start_date || !end_date) return undefined
  if (end_date < start_date) return html`<span class="tone warn">הסיום לפני ההתחלה</span>`
  const days = counted(daysBetween(start_date, end_date), 'יום אחד', 'ימים')
  const end = endOf(typed)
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

async function saveClientPackage(card: Card): Promise<void> {
  if (!requireEdit()) return
  const stored = bought.of(card) ?? null
  const row = asStored(withDates(form.draft(card)!.typed, stored))
  if (!row.start_date || !row.end_date) return toast('חסרים תאריכים', 'err')
  if (stored && !form.isTyped(card)) return toast('✓ חבילה נשמרה!')
  if (!stored) form.type(card, { start_date: row.start_date }) // a retry after midnight saves the same day
  const answer = await form.save(card, (changes) =>
    stored ? storeRow('client_packages', { id: stored.id }, changes, { follows: stored }) : create(card, row),
  )
  if (!accepted(answer)) return
  // A new package is stored only if there was none. If another device was faster, its package came back.
  const isAnother = !stored && Object.keys(changedFields(answer.data[0]!, row)).length > 0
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
