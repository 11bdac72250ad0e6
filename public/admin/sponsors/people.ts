/** The people a sponsor brought, and what each of them paid. */
import { html, type TemplateResult } from 'lit-html'
import { isAddress, storedAddress } from '../../../domain/address.ts'
import { number } from '../../../domain/numbers.ts'
import { rewardOf } from '../../../domain/sponsors.ts'
import { sumText } from '../../../domain/sums.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { once } from '../../rows/once.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { bindChange, bindInput, moneyField, selectField, textField } from '../../ui/field.ts'
import { fold } from '../../ui/fold.ts'
import { closeIcon } from '../../ui/icons.ts'
import { listRow } from '../../ui/list-row.ts'
import { inShekels } from '../../ui/numbers.ts'
import { toast } from '../../ui/toast.ts'
import { type Coach, wholePage } from '../people.ts'
import { chosenMonth, inMonth, months, monthText } from './month.ts'
import { isDone, type Payment, type Person, payments, referred } from './sponsors.ts'
import { draftOf } from './typed.ts'

/**
 * Expects `people` and `paid` narrowed to this sponsor, which `sponsorsView` does. The payments
 * cover all months, not just the chosen one. The form for a new person follows the list even when
 * the list is empty.
 */
export const peopleList = (sponsor: Coach, people: readonly Person[], paid: readonly Payment[]): unknown => [
  people.length
    ? people.map((person) => personBlock(sponsor, person, paid))
    : html`<p class="quiet">עדיין לא נרשמו אנשים שהובאו.</p>`,
  newPerson(sponsor),
]

/** A line for one person, with their payments and a form to add another. */
function personBlock(sponsor: Coach, person: Person, paid: readonly Payment[]): TemplateResult {
  // Payments are tied to a person by address, not by id. Since `paid` holds only this sponsor's
  // rows, an address that two sponsors brought doesn't mix their payments.
  const ofPerson = paid.filter(({ referred_email }) => referred_email === person.referred_email)
  // Adds up the payments of all months and rounds once at the end: 99.5 and 100.2 make 199.7 and
  // show as 200. Rounding each one first could drift from the real sum.
  const came = html`נכנס: <b class="num">${inShekels(Math.round(ofPerson.reduce((sum, { amount }) => sum + amount, 0)))}</b>`
  const email = html`<bdi dir="ltr">${person.referred_email}</bdi>`
  return fold({
    id: `sponsor-person-${person.id}`,
    level: 4,
    title: html`<bdi>${person.referred_name || '—'}</bdi> <small class="quiet only-desk">${email}</small>`,
    summary: came,
    tools: came,
    body: () => [
      html`<small class="quiet only-phone">${email}</small>`,
      paymentList(sponsor, ofPerson),
      newPayment(sponsor, person),
    ],
  })
}

/**
 * The reward beside each payment is worked out on each draw from the sponsor as now known. The row
 * that `addPresenterPayment` stores has no percentage and no reward. Payments outside the chosen
 * month stay in the list, but quiet.
 */
const paymentList = (sponsor: Coach, ofPerson: readonly Payment[]): TemplateResult =>
  ofPerson.length
    ? html`<ul class="list">${ofPerson.map((payment) => {
        const { amount, inTokens } = rewardOf(sponsor, payment)
        return listRow({
          title: html`<span class=${inMonth(payment) ? '' : 'quiet'}>${monthText(payment.pay_month)} · ${payment.kind === 'first' ? 'ראשונה' : 'המשך'}</span>`,
          // left to right, like its arrow
          value: html`<bdi dir="ltr">${sumText(payment.amount)}₪ → ${number(Math.round(amount))}${inTokens ? ' טוק' : '₪'}</bdi>`,
          actions: html`<button class="button bare icon" aria-label="מחק תשלום" @click=${press(() => deletePresenterPayment(payment))}>${closeIcon}</button>`,
        })
      })}</ul>`
    : html`<p class="quiet">אין תשלומים עדיין</p>`

function newPayment(sponsor: Coach, person: Person): TemplateResult {
  // The same draft object that `addPresenterPayment` fetches on submit. The form passes no values
  // along: the fields write into the draft, and the submit reads them from there.
  const draft = paymentOf(person)
  return html`
    <form class="grid payment" novalidate @submit=${press(() => addPresenterPayment(sponsor, person))}>
      ${moneyField({ label: 'סכום ₪', ...bindInput(draft, 'amount') })}
      ${selectField({
        label: 'חודש',
        value: draft.month ?? chosenMonth.month,
        choices: months().map((one) => [one, monthText(`${one}-01`)] as const),
        change(chosen) {
          draft.month = chosen
        },
      })}
      ${selectField({
        label: 'סוג',
        choices: [
          ['first', 'חבילה ראשונה'],
          ['recurring', 'חודש המשך'],
        ],
        ...bindChange(draft, 'kind'),
      })}
      <button class="button">+ תשלום</button>
    </form>
    <button class="button bare small danger" @click=${press(() => deletePresenterReferral(person))}>🗑 הסר איש קשר</button>`
}

/**
 * `month` is null until a month is picked in this form. Until then both the form and the insert
 * fall back to `chosenMonth.month`, and so follow the choice at the top of the screen. A picked
 * month stays until `forgetTyped` empties the drafts.
 */
const paymentOf = ({ id }: Person) =>
  draftOf(`payment ${id}`, () => ({
    amount: null as number | null,
    kind: 'first',
    month: null as string | null,
  }))

async function addPresenterPayment(sponsor: Coach, person: Person): Promise<void> {
  const draft = paymentOf(person)
  const { amount, kind } = draft
  // The first test stops an empty field and zero, the second a negative amount.
  if (!amount || !(amount > 0)) return toast('הזן סכום', 'err')
  // `pay_month` is stored as the first day of the month: "2026-03" becomes "2026-03-01". `inMonth`
  // and `months` rely on the year and month coming first in that text.
  const row = {
    presenter_email: sponsor.email,
    referred_email: person.referred_email,
    amount,
    kind,
    pay_month: `${draft.month ?? chosenMonth.month}-01`,
  }
  // On failure the draft stays as typed, so the owner can press again without filling in the form
  // anew.
  if (!(await isDone(once(sb.from('presenter_payments').insert(row))))) return
  // Only the amount is emptied. The kind and the month stay for the next payment of the same
  // person.
  draft.amount = null
  await payments.load(wholePage)
}

async function deletePresenterPayment(payment: Payment): Promise<void> {
  // Keeps the rest of the row for the undo in the toast. Without `id` and `created_at`, the
  // database gives the restored payment new ones, so it comes back as a new row.
  const { id, created_at: _, ...row } = payment
  // Asking for the deleted `id` back lets `isDone` tell a real deletion from one that found no
  // row.
  if (!(await isDone(sb.from('presenter_payments').delete().eq('id', id).returning('id')))) return
  // Takes the line out of the known list without a reload. The undo does need a reload, because
  // only the database knows the new row's `id`.
  payments.change(wholePage, (rows) => rows.filter((other) => other.id !== id))
  const back = async () => {
    if (await isDone(sb.from('presenter_payments').insert(row))) await payments.load(wholePage)
  }
  toast('התשלום נמחק', 'info', { action: { label: 'החזר', run: () => void back() } })
}

async function deletePresenterReferral({ id }: Person): Promise<void> {
  if (!(await ask('להסיר את איש הקשר וכל התשלומים שלו?', { yes: 'הסר', no: 'השאר', danger: true }))) return
  // One call removes the person together with their payments, as the question says, so the page
  // doesn't have to delete from two tables in the right order.
  const answer = await sb.rpc('remove_presenter_referral', { p_id: id })
  if (!succeeded(answer)) return
  // Null means that the person was gone before the call. That isn't treated as a failure, and the
  // lists below still reload, so the stale line disappears.
  if (answer.data === null) toast('איש הקשר כבר הוסר', 'info')
  await Promise.all([referred.load(wholePage), payments.load(wholePage)])
}

/**
 * Keyed by the sponsor's id, so each sponsor's card has its own half-typed person.
 */
const personDraft = ({ id }: Coach) => draftOf(`person ${id}`, () => ({ name: '', email: '' }))

function newPerson(sponsor: Coach): TemplateResult {
  const draft = personDraft(sponsor)
  return html`
    <form class="grid person" novalidate @submit=${press(() => addPresenterReferral(sponsor))}>
      ${textField({ label: 'שם', maxLength: 80, ...bindInput(draft, 'name') })}
      ${textField({ label: 'אימייל', type: 'email', maxLength: 120, ...bindInput(draft, 'email') })}
      <button class="button">+ הוסף איש קשר</button>
    </form>`
}

async function addPresenterReferral(sponsor: Coach): Promise<void> {
  const draft = personDraft(sponsor)
  // The address is checked in the form in which it will be stored, so what passes the check is
  // exactly what is inserted.
  const email = storedAddress(draft.email)
  if (!isAddress(email)) return toast('הזן אימייל', 'err')
  // Only the address is required. A name of nothing but spaces is trimmed to an empty text and
  // stored as null, and `personBlock` then shows a dash.
  const row = {
    presenter_email: sponsor.email,
    referred_name: draft.name.trim() || null,
    referred_email: email,
  }
  if (!(await isDone(once(sb.from('presenter_referrals').insert(row))))) return
  // Empties the draft in place. The map in `draftOf` and the bound fields hold this very object,
  // so a new one assigned here wouldn't reach them.
  Object.assign(draft, { name: '', email: '' })
  await referred.load(wholePage)
}
