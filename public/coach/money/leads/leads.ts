/** The tab for leads: people who asked about coaching, and whether they have paid. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { localPart } from '../../../../domain/address.ts'
import { SHORT_PERIODS } from '../../../../domain/sale-plans.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { phoneIcon } from '../../../ui/icons.ts'
import { listRow } from '../../../ui/list-row.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { recordOf } from '../../../ui/sections.ts'
import { accepted } from '../../edit-rights.ts'
import { panel } from '../../state.ts'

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

export const sumOfSales = (rows: readonly Sale[]): number =>
  rows.reduce((sum, { plan_price }) => sum + (plan_price ?? 0), 0)

const listsOf = recordOf((_opening: object) => ({ waiting: {}, finished: {} }))

/** The people who wait for an answer come first. The sums are about the finished rows below them. */
export const leadsTab = (opening: object): unknown =>
  sales.view(opening, 'הלידים לא נטענו', (rows) => {
    if (!rows.length) return html`<p class="quiet">אין לידים עדיין — כשלקוח יבחר מסלול הוא יופיע כאן</p>`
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

const isWaiting = ({ status }: Sale): boolean => status === 'lead'

function list(opening: object, key: object, rows: readonly Sale[]): unknown {
  const { shown, more } = firstFew(key, rows, 30)
  return rows.length ? html`<ul class="list">${shown.map((sale) => row(opening, sale))}</ul>${more}` : nothing
}

function planText({ source, plan_months }: Sale): string {
  if (source === 'chat') return '💬 מהצ׳אט'
  return plan_months ? (SHORT_PERIODS[plan_months] ?? `${plan_months} חודש`) : 'ליד'
}

const states: Readonly<Record<string, TemplateResult>> = {
  paid: html`<span class="tone good">✓ שולם</span>`,
  lead: html`<span class="tone warn">⏳ ליד</span>`,
}

function row(opening: object, sale: Sale): TemplateResult {
  const { client_name, client_email, lead_phone, lead_note, plan_price, status, created_at } = sale
  const phone = lead_phone
    ? html`<a class="button icon" href=${`tel:${lead_phone.replace(/[^\d+]/g, '')}`} aria-label=${`📞 ${lead_phone}`}>${phoneIcon}</a>`
    : nothing
  return listRow({
    title: html`<span class=${isWaiting(sale) ? '' : 'quiet'}><bdi>${client_name || localPart(client_email ?? '') || 'ליד'}</bdi>${plan_price ? ` · ${inShekels(plan_price)}` : nothing}${lead_phone ? html` <bdi class="num quiet" dir="ltr">${lead_phone}</bdi>` : nothing}</span>`,
    note: html`${planText(sale)} · ${date(created_at)} · ${states[status] ?? '⏳ ליד'}`,
    more: lead_note ? html`<bdi>${lead_note}</bdi>` : undefined,
    actions: [
      phone,
      isWaiting(sale)
        ? html`<button class="button" @click=${press(() => markPaid(opening, sale))}>סמן שולם</button>`
        : nothing,
    ],
  })
}

async function markPaid(opening: object, { id }: Sale): Promise<void> {
  const change = sb.from('coach_sales').update({ status: 'paid' }).eq('id', id).eq('status', 'lead')
  accepted(await change.returning('id'))
  await loadLeads(opening)
}
