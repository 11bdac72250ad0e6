/**
 * Adds what trainees bought and paid. They pay monthly, except those in `behind`. The database's own procedures write
 * the payment schedules and receipts, as in real use.
 */
import type { ISql as Sql } from 'postgres'
import type { Settings } from '../backend/settings.ts'
import { addDays, addMonths } from '../domain/calendar.ts'
import { roni } from './coaches.ts'
import { calendarDay, hoursAgo } from './days.ts'
import { addRows, signIn } from './rows.ts'
import { address, nameOf, type Period, periods, type Trainee } from './trainees.ts'

/** Trainees who have not paid for the current month. */
const behind: Trainee[] = ['tomer', 'noga', 'eitan']

/** Bought in addition to the coaching, and not paid yet. */
const extras: [trainee: Trainee, daysAgo: number, category: string, amount: number, description: string][] = [
  ['yuval', 33, 'אימון', 160, 'אימון אישי במכון'],
  ['yuval', 30, 'אימון', 160, 'אימון אישי במכון'],
  ['yuval', 26, 'אימון', 160, 'אימון אישי במכון'],
  ['yuval', 19, 'אימון', 160, 'אימון אישי במכון'],
  ['dana', 12, 'תוסף', 350, 'אבקת חלבון וקריאטין'],
  ['eitan', 40, 'ציוד', 50, 'גומיות התנגדות'],
  ['adi', 9, 'תפריט', 200, 'תפריט לנסיעה לחו״ל'],
]

const methods = ['ביט', 'העברה בנקאית', 'אשראי', 'ביט', 'מזומן']
const monthNames = 'ינואר,פברואר,מרץ,אפריל,מאי,יוני,יולי,אוגוסט,ספטמבר,אוקטובר,נובמבר,דצמבר'.split(',')

/** A period that was sold, with the monthly price and the months that have begun. */
interface Sale extends Period {
  present: boolean
  price: number
  begun: Month[]
}

interface Month {
  seq: number
  from: string
  paidOn: string | null
}

export async function money(sql: Sql, { adminEmail }: Settings) {
  const prices = await sql`select c.email, private.monthly_price(c)::float as price from clients c`
  const priceOf = new Map(prices.map(({ email, price }) => [email, price as number]))
  const sales = periods.flatMap((period, index) => salesOf(period, priceOf.get(period.email) ?? 0, index % 4))

  await addRows(sql, 'client_packages', sales.map(packageOf))
  const schedule = await sql`select id::int, client_email, seq from client_payments`
  const idOf = new Map(schedule.map(({ id, client_email, seq }) => [`${client_email} ${seq}`, id as number]))
  /** Returns what a charge or payment for a month names. Months of earlier periods aren't in the schedule. */
  const monthsOf: MonthsOf = ({ email, present }, { seq }) =>
    present ? [idOf.get(`${email} ${seq}`)!] : null
  await addRows(sql, 'client_debt_transactions', [
    ...sales.flatMap((sale) => chargesOf(sale, monthsOf)),
    ...extras.map(chargeOfExtra),
  ])
  await addReceipts(sql, sales, monthsOf, adminEmail)
  await reportPayment(sql)
}

type MonthsOf = (sale: Sale, month: Month) => number[] | null

/**
 * Returns all periods since the trainee joined, the present one last. Each month is paid `daysToPay` days after its
 * start.
 */
function salesOf(period: Period, price: number, daysToPay: number): Sale[] {
  const today = calendarDay(0)
  const { months, before = 0, trainee } = period
  if (!price) return []
  return Array.from({ length: before + 1 }, (_, i) => {
    const back = (before - i) * months
    const from = addMonths(period.from, -back)
    const begun = Array.from({ length: months }, (_, month) => ({
      seq: month + 1,
      from: addMonths(from, month),
    }))
      .filter((month) => month.from <= today)
      .map((month, index, { length }) => {
        const isBehind = !back && index === length - 1 && behind.includes(trainee)
        const [paidOn] = [addDays(month.from, daysToPay), today].sort()
        return { ...month, paidOn: isBehind ? null : paidOn! }
      })
    return { ...period, from, to: addMonths(from, months), present: !back, price, begun }
  })
}

const paidMonths = ({ begun }: Sale) => begun.filter(({ paidOn }) => paidOn)

const packageOf = (sale: Sale) => ({
  client_email: sale.email,
  coach_email: sale.coach,
  plan_months: sale.months,
  start_date: sale.from,
  end_date: addDays(sale.to, sale.frozen?.days ?? 0),
  sessions_total: sale.months > 1 ? sale.months : 0,
  sessions_used: sale.months > 1 ? sale.begun.length - 1 : 0,
  amount_total: sale.price * sale.months,
  amount_paid: sale.price * paidMonths(sale).length,
  created_at: `${sale.from} Asia/Jerusalem`,
})

const chargesOf = (sale: Sale, monthsOf: MonthsOf) =>
  sale.begun.map((month) => ({
    ...charge(
      sale.email,
      sale.coach,
      month.from,
      'מנוי',
      sale.price,
      `${sale.plan} · ${monthOf(month.from)}`,
    ),
    for_months: monthsOf(sale, month),
  }))

const chargeOfExtra = ([trainee, daysAgo, category, amount, text]: (typeof extras)[number]) =>
  charge(address(trainee), roni, calendarDay(-daysAgo), category, amount, text)

const charge = (
  client_email: string,
  coach_email: string,
  day: string,
  category: string,
  amount: number,
  description: string,
) => ({
  client_email,
  coach_email,
  type: 'charge',
  category,
  amount,
  description,
  txn_date: day,
  for_months: null as number[] | null,
})

const monthOf = (day: string) => monthNames[Number(day.slice(5, 7)) - 1]!

async function addReceipts(sql: Sql, sales: Sale[], monthsOf: MonthsOf, adminEmail: string) {
  const payments = sales
    .flatMap((sale, index) => paidMonths(sale).map((month) => ({ sale, month, method: methods[index % 5] })))
    .sort((a, b) => (a.month.paidOn! < b.month.paidOn! ? -1 : 1))
  const receipts = payments.map(({ sale, month, method }) => ({
    coach_email: sale.coach,
    client_email: sale.email,
    client_name: nameOf(sale.trainee),
    amount: sale.price,
    description: `ליווי עבור ${nameOf(sale.trainee)} · חודש ${Number(month.from.slice(5, 7))} ${monthOf(month.from)} · תשלום ${month.seq} מתוך ${sale.months}`,
    payment_method: method,
    receipt_date: month.paidOn,
    for_months: monthsOf(sale, month) ?? [],
  }))
  await sql`select private.write_receipt(json_populate_record(null::receipts, receipt),
      p_for_months => array(select json_array_elements_text(receipt -> 'for_months')::bigint))
    from json_array_elements(${JSON.stringify(receipts)}::text::json) receipt`
  await signIn(sql, adminEmail)
  // A receipt written for the wrong trainee this morning: it is cancelled, but stays on record.
  await sql`select cancel_receipt((issue_receipt(${address('karin')}, 800, 'ליווי חודשי', ${calendarDay(0)}, 'ביט')).id,
    'הונפקה למתאמנת הלא נכונה')`
  await signIn(sql, '')
  await sql`update client_payments m set paid_at = txn_date, paid_by = m.coach_email, receipt_id = d.receipt_id
    from client_debt_transactions d where type = 'payment' and m.id = any (for_months)`
  // The receipts were written just now, but should be dated on their own days.
  await sql`update receipts set created_at = receipt_date::timestamp at time zone 'Asia/Jerusalem'`
  await sql`update client_debt_transactions t
    set created_at = txn_date::timestamp at time zone 'Asia/Jerusalem', created_by = coach.name
    from coaches coach where coach.email = t.coach_email`
}

/** Noga reports in her app that she has paid. The coach has not confirmed it yet. */
const reportPayment = (sql: Sql) =>
  sql`insert into client_debt_transactions ${sql({
    client_email: address('noga'),
    coach_email: roni,
    type: 'payment',
    status: 'pending',
    category: 'העברה בנקאית',
    amount: 480,
    note: 'העברתי הבוקר מהחשבון של אמא',
    txn_date: calendarDay(0),
    created_by: nameOf('noga'),
    created_at: hoursAgo(3),
  })}`
