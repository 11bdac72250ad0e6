/** The tab for leads: people who asked about coaching, and whether they have paid. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Condition, Tables } from '../../../../backend/client/client.ts'
import { localPart } from '../../../../domain/address.ts'
import { SHORT_PERIODS } from '../../../../domain/sale-plans.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { reading } from '../../../rows/reading.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { phoneIcon } from '../../../ui/icons.ts'
import { listRow } from '../../../ui/list-row.ts'
import { menuButton } from '../../../ui/menu.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { recordOf } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { accepted } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import './leads.css'

/**
 * Shows the coach's sales as two lists, open leads above everything else, and lets him close,
 * delete or strip a row of its contact details. All rows come from one reading, which the
 * statistics tab draws from as well, so a reload here serves both. The `opening` object is passed
 * through every step, as the key for the rows and for the state of the lists. Changes to open
 * leads go through `changeLead`, which writes under conditions and then reads the list again.
 */
export type Sale = Tables['coach_sales']['row']

/** Newest first: leads, closed sales, and income typed in by hand. */
export const sales = reading((_opening: object) =>
  sb
    .from('coach_sales')
    .select()
    .eq('coach_email', panel.coachEmail)
    .order('created_at', 'desc')
    .order('id', 'desc'),
)

export const loadLeads = sales.load

/**
 * A row without a price adds nothing: 300, null and 200 give 500.
 */
export const sumOfSales = (rows: readonly Sale[]): number =>
  rows.reduce((sum, { plan_price }) => sum + (plan_price ?? 0), 0)

/**
 * The two empty objects have no content; `firstFew` gets them as keys, and separate keys keep the
 * two lists from sharing one state.
 */
const listsOf = recordOf((_opening: object) => ({ waiting: {}, finished: {} }))

/** The people who wait for an answer come first. The sums are about the finished rows below them. */
export const leadsTab = (opening: object): unknown =>
  sales.view(opening, 'הלידים לא נטענו', (rows) => {
    if (!rows.length) return html`<p class="quiet">אין לידים עדיין — כשלקוח יבחר מסלול הוא יופיע כאן</p>`
    // Income typed in by hand has another status, so it stays out of the closed count and its sum.
    // With one paid sale of 400 and one manual income of 150, these show 1 and 400.
    const paid = rows.filter(({ status }) => status === 'paid')
    return html`
      <h3>לידים ועסקאות</h3>
      ${list(opening, listsOf(opening).waiting, rows.filter(isWaiting))}
      <small class="quiet">
        סה"כ לידים <b class="num">${rows.length}</b> · נסגרו <b class="num">${paid.length}</b> ·
        הכנסות ממסלולים <b class="num">${inShekels(sumOfSales(paid))}</b>
      </small>
      ${list(
        opening,
        listsOf(opening).finished,
        rows.filter((sale) => !isWaiting(sale)),
      )}`
  })

/**
 * Whatever isn't `lead` counts as finished, even a status this code doesn't know. So a row stands
 * in exactly one of the two lists.
 */
const isWaiting = ({ status }: Sale): boolean => status === 'lead'

function list(opening: object, key: object, rows: readonly Sale[]): unknown {
  // The limit of 30 holds for one list, not for both together. An empty list draws nothing at all,
  // not even its frame.
  const { shown, more } = firstFew(key, rows, 30)
  return rows.length
    ? html`<ul class="list leads">${shown.map((sale) => row(opening, sale))}</ul>${more}`
    : nothing
}

function planText({ source, plan_months }: Sale): string {
  // The source wins over the length: a lead from the chat shows this text even if it has a number
  // of months. Otherwise a length without a short name shows its number, and null or 0 months
  // shows the plain word for a lead.
  if (source === 'chat') return '💬 מהצ׳אט'
  return plan_months ? (SHORT_PERIODS[plan_months] ?? `${plan_months} חודש`) : 'ליד'
}

const states: Readonly<Record<string, TemplateResult>> = {
  paid: html`<span class="tone good">✓ שולם</span>`,
  lead: html`<span class="tone warn">⏳ ליד</span>`,
}

/**
 * Uses `||` and not `??`, so that an empty name falls through to the email's local part just as
 * null does, and an empty local part to the general word.
 */
const nameOf = ({ client_name, client_email }: Sale): string =>
  client_name || localPart(client_email ?? '') || 'ליד'

function row(opening: object, sale: Sale): TemplateResult {
  const { lead_phone, lead_note, plan_price, status, created_at } = sale
  // The link keeps digits and plus signs only, so "+1 (23) 45" is dialled as "+12345", while the
  // label keeps the number as it was written.
  const phone = lead_phone
    ? html`<a class="button icon" href=${`tel:${lead_phone.replace(/[^\d+]/g, '')}`} aria-label=${`📞 ${lead_phone}`}>${phoneIcon}</a>`
    : nothing
  return listRow({
    title: html`<span class=${isWaiting(sale) ? '' : 'quiet'}><bdi>${nameOf(sale)}</bdi>${plan_price ? ` · ${inShekels(plan_price)}` : nothing}${lead_phone ? html` <bdi class="num quiet" dir="ltr">${lead_phone}</bdi>` : nothing}</span>`,
    note: html`${planText(sale)} · ${date(created_at)} · ${states[status] ?? '⏳ ליד'}`,
    more: lead_note ? html`<bdi class="lines">${lead_note}</bdi>` : undefined,
    actions: [
      phone,
      isWaiting(sale)
        ? html`<button class="button" @click=${press(() => markPaid(opening, sale))}>סמן שולם</button>`
        : nothing,
      rareActions(opening, sale),
    ],
  })
}

/** What strangers wrote about themselves can be deleted. Income stays in the books, without its note and phone number. */
function rareActions(opening: object, sale: Sale): unknown {
  const { lead_note, lead_phone } = sale
  // An open lead always has something to delete. A finished row gets the menu only while a note or
  // a phone number is left, so the menu goes away once both are cleared.
  if (!panel.canEdit || (!isWaiting(sale) && !lead_note && !lead_phone)) return nothing
  return menuButton(`עוד על ${nameOf(sale)}`, () => [
    isWaiting(sale)
      ? { icon: '🗑', label: 'מחק ליד', danger: true, run: () => void deleteLead(opening, sale) }
      : {
          icon: '🗑',
          label: 'מחק הערה וטלפון',
          danger: true,
          run: () => void forgetContact(opening, sale),
        },
  ])
}

/**
 * Taken from the type of a delete, but updates are passed as well: `changeLead` needs just the
 * filters and `returning`, which both offer.
 */
type Change = ReturnType<ReturnType<typeof sb.from<'coach_sales'>>['delete']>

/**
 * Changes an open lead only as long as it is what the coach sees: somebody else with the same phone number may have joined it
 * since, and would get lost.
 */
async function changeLead(
  opening: object,
  { id, client_name, lead_note }: Sale,
  change: Change,
): Promise<boolean> {
  // In SQL a comparison with null by equality is never true, so a lead without a name or note
  // would never match. Null therefore needs `is`.
  const same = (column: 'client_name' | 'lead_note', value: string | null): Condition<Sale> =>
    value === null ? [column, 'is', null] : [column, 'eq', value]
  // The callers hand over a delete or update without any filter, so these conditions are all that
  // confines it to one row. If the lead was closed, or its name or note changed since it was
  // drawn, no row matches and nothing is written. The returned ids show whether one did.
  const answer = await change
    .eq('id', id)
    .eq('status', 'lead')
    .any(same('client_name', client_name))
    .any(same('lead_note', lead_note))
    .returning('id')
  const isChanged = succeeded(answer, 'הליד השתנה בינתיים. בדוק אותו ברשימה ונסה שוב.')
  // Reads the list again after a refusal too, because the message sends the coach to look at the
  // lead as it is now.
  await loadLeads(opening)
  return isChanged
}

async function deleteLead(opening: object, sale: Sale): Promise<void> {
  const question = `למחוק את הליד של ${nameOf(sale)}?\n\nהשם, הטלפון וההערה יימחקו, ואי אפשר לשחזר אותם.`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  if (await changeLead(opening, sale, sb.from('coach_sales').delete())) toast('הליד נמחק')
}

async function forgetContact(opening: object, sale: Sale): Promise<void> {
  const question = `למחוק את ההערה והטלפון של ${nameOf(sale)}?\n\nהתשלום נשאר ברשימה. את ההערה והטלפון אי אפשר לשחזר.`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  // Empties two columns and leaves the price and status alone, so the row keeps its place in the
  // list and in the sums.
  const change = sb.from('coach_sales').update({ lead_note: null, lead_phone: null }).eq('id', sale.id)
  if (accepted(await change.returning('id'))) toast('ההערה והטלפון נמחקו')
  await loadLeads(opening)
}

/**
 * Since `changeLead` asks for the status `lead`, a second press, or one on a lead that was closed
 * on another device, finds no row to change.
 */
const markPaid = (opening: object, sale: Sale): Promise<boolean> =>
  changeLead(opening, sale, sb.from('coach_sales').update({ status: 'paid' }))
