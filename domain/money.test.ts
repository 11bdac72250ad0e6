/*
 * Pins down the money rules: how debts are labelled and age, which payments count, how monthly
 * schedules are split, charged and paid off, and how VAT and package balances come out. Cases are
 * small fixtures that override only the fields that matter, so a failing row points at one rule.
 * Several of them sit exactly on a limit or need rounding, where a small change in the arithmetic
 * shows first.
 */
import { expect, test } from 'vitest'
import { debtStatusLabel, historyOf, isOverdue, recordedTwin } from './debts.ts'
import { meetingsLeft, owed, packageStatus } from './packages.ts'
import { vatOf } from './receipts.ts'
import { chargeableMonths, purposeOf, scheduleSums, splitMonths } from './schedule.ts'

// 500 is still a small debt and one agora more is a large one. A negative balance is credit and is
// shown without its sign.
test.each([
  [0, '🟢 אין חוב'],
  [500, '🟠 חוב קטן'],
  [500.01, '🔴 חוב משמעותי'],
  [-250, '🟢 אין חוב · זכות 250 ₪'],
])('a balance of %d is shown as %s', (balance, label) => {
  expect(debtStatusLabel(balance)).toBe(label)
})

// The debt turns overdue 30 days after noon on 10 May, which is noon on 9 June, so the first two
// rows stand a minute either side. Without a debt, age doesn't matter.
test.each([
  ['2026-06-09T11:59:00', 100, false],
  ['2026-06-09T12:01:00', 100, true],
  ['2026-06-09T12:01:00', 0, false],
])('at %s, a debt of %d since 10 May is overdue: %s', (now, balance, overdue) => {
  expect(isOverdue({ balance, owed_since: '2026-05-10' }, new Date(now).getTime())).toBe(overdue)
})

test('an account’s history counts only approved movements', () => {
  const movement = (type: string, amount: number, status: string, day: number) => ({
    ...{ type, amount, status, created_at: `2026-03-1${day}T09:00:00+00:00` },
  })
  // In floating point 0.1 + 0.2 is 0.30000000000000004, so the expected 0.3 needs rounding. The
  // pending and rejected payments are newer, yet must not move `lastChangeAt`.
  const ledger = [
    movement('charge', 0.1, 'approved', 1),
    movement('charge', 0.2, 'approved', 2),
    movement('payment', 300, 'pending', 3),
    movement('payment', 200, 'rejected', 4),
  ]
  expect(historyOf(ledger)).toEqual({ charged: 0.3, paid: 0, lastChangeAt: '2026-03-12T09:00:00+00:00' })
})

test.each([
  ['the coach has written it down later', { txn_date: '2026-02-20' }, true],
  ['rounded to a whole shekel', { amount: 799.5 }, true],
  ['the payment of the month before', { txn_date: '2026-01-02' }, false],
  ['another sum', { amount: 750 }, false],
  ['a write-off', { origin: 'write_off' }, false],
  ['another report, which was approved', { is_reported: true }, false],
  ['on a receipt', { by_receipt: true, receipt_id: 4 }, true],
  ['on a cancelled receipt', { by_receipt: true, receipt_id: 5 }, false],
  ['a charge', { type: 'charge' }, false],
])('a payment that a trainee reports may be recorded already: %s', (_, more, isTwin) => {
  const row = {
    ...{ type: 'payment', status: 'approved', amount: 800, txn_date: '2026-02-01', origin: null },
    ...{ is_reported: false, receipt_id: null, by_receipt: false },
  }
  // This charge shares receipt 5 with one of the payments below, and thereby cancels it. It is
  // present in every case, so the row on receipt 4 also proves that it affects no other receipt.
  const offset = { ...row, type: 'charge', receipt_id: 5, by_receipt: true }
  const recorded = { ...row, ...more }
  const claim = { ...row, status: 'pending', is_reported: true }
  // `toBe` compares identity: the recorded row itself must come back, and never the claim, which
  // stands first in the list.
  expect(recordedTwin([claim, recorded, offset], claim)).toBe(isTwin ? recorded : undefined)
})

/** A month of the second period, which began on 5 January 2026. `id` is also the number of the month. */
const month = (id: number, more: object = {}) => ({
  id,
  seq: id,
  total: 12,
  period: 2,
  period_start: `2026-0${id}-05`,
  amount: 800,
  paid: false,
  charge_id: null as number | null,
  is_dropped: false,
  ...more,
})
const idsOf = (months: readonly { id: number }[]) => months.map(({ id }) => id)

test('a schedule lists earlier periods first, and is rounded only after adding up', () => {
  const before = { period: 1, amount: 333.33 }
  const months = [
    month(5, { amount: 333.33, paid: true }),
    month(6, { amount: 333.33 }),
    month(2, { ...before, paid: true }),
    month(3, before),
    month(4, { ...before, charge_id: 8 }),
    month(1, { ...before, is_dropped: true }),
  ]
  // With period 2 present, its months are current, and so is month 2, which is paid although it
  // belongs to period 1. Unpaid months of period 1 are earlier. With no present period, only paid
  // months are current. The dropped month 1 appears in neither list.
  const split = (present: number | null) => {
    const { current, earlier } = splitMonths(months, present)
    return [idsOf(current), idsOf(earlier)]
  }
  expect(split(2)).toEqual([
    [2, 5, 6],
    [3, 4],
  ])
  expect(split(null)).toEqual([
    [2, 5],
    [3, 4, 6],
  ])
  const { current } = splitMonths(months, 2)
  // 3 × 333.33 = 999.99 gives 1000, and 666.66 gives 667. Rounding each month first would give 999
  // and 666.
  expect(scheduleSums(current)).toEqual({ count: 3, paidCount: 2, total: 1000, paid: 667 })
})

test('a charge can ask for open months and for this period’s, but for none that was charged by hand', () => {
  const before = { period: 1 }
  const months = [
    month(1, before),
    month(2, { ...before, paid: true }),
    month(3, { paid: true, charge_id: 7 }),
    month(4, { charge_id: 8 }),
    month(5, { charge_id: 9 }),
    month(6, { is_dropped: true }),
    month(7, { period_start: '2099-01-05' }),
  ]
  const ledger = [
    { id: 7, origin: 'month' },
    { id: 8, origin: null },
    { id: 9, origin: 'renewal' },
  ]
  // Month 2 is left out as a paid month of an earlier period, and month 4 because its charge has
  // no origin. Months 6, 5 and 1 come newest first, then the one in 2099, and the paid month 3
  // last.
  expect(idsOf(chargeableMonths(months, ledger, 2))).toEqual([6, 5, 1, 7, 3])
})

const future = { period_start: '2099-01-05' }
// A positive `leftOver` lowers what the months still need: 800 − 300 = 500. A negative one is a
// debt beside them: 800 + 300 = 1100. When 800 fits both the month and the other debt, the result
// is the month itself, here id 1, instead of 'open'. A month to come counts only beside an open
// one or once it is charged.
test.each([
  ['a month', 800, [month(1), month(2)], 0, 'open'],
  ['a month without its agorot', 667, [month(1, { amount: 666.67 })], 0, 'open'],
  ['two months', 1600, [month(1), month(2), month(3)], 0, 'open'],
  ['all months that are left', 2400, [month(1), month(8, future), month(9, future)], 0, 'open'],
  ['the dearer of two months', 900, [month(1), month(2, { amount: 900 })], 0, 'open'],
  ['the rest of a month', 500, [month(1)], 300, 'open'],
  ['shoes', 300, [month(1)], -300, 'open'],
  ['a month and shoes', 1100, [month(1)], -300, 'open'],
  ['a month, or shoes for as much', 800, [month(1)], -800, 1],
  ['a part of a month', 300, [month(1)], 0, null],
  ['a month to come', 800, [month(1, future)], 0, 'all paid'],
  ['a month to come that is charged', 800, [month(1, { ...future, charge_id: 5 })], 0, 'open'],
  ['nothing that is open', 800, [month(1, { paid: true }), month(2, { is_dropped: true })], 0, 'all paid'],
])('a payment for %s: %d', (_what, amount, months, leftOver, expected) => {
  const { purpose, isAllPaid } = purposeOf(amount, months, leftOver)
  // `typeof null` is 'object' as well, so a null purpose takes this branch and has to stay null.
  const found = typeof purpose === 'object' ? (purpose?.id ?? null) : purpose
  expect(isAllPaid ? 'all paid' : found).toBe(expected)
})

// The tax is taken out of the amount, not added: 880 / 1.18 = 745.76, and the remaining 134.24 is
// VAT, so both parts add up to the amount again. With a zero rate or a business that isn't
// licensed there is no split at all.
test.each([
  [{ amount: 118, biz_type: 'licensed', vat_rate: 18 }, 100, 18],
  [{ amount: 880, biz_type: 'licensed', vat_rate: 18 }, 745.76, 134.24],
  [{ amount: 0.01, biz_type: 'licensed', vat_rate: 17.5 }, 0.01, 0],
  [{ amount: 100, biz_type: 'licensed', vat_rate: 0 }, undefined, undefined],
  [{ amount: 100, biz_type: 'exempt', vat_rate: 18 }, undefined, undefined],
  [{ amount: 100, biz_type: null, vat_rate: null }, undefined, undefined],
])('the amount includes VAT: %j', (taxed, before, vat) => {
  expect(vatOf(taxed)).toEqual(before === undefined ? null : { before, vat })
})

// 'constructor' is a key that plain objects inherit, so a bare lookup would find a function
// instead of the fallback. Being frozen replaces the label of an active package, but not that of a
// pending or unknown one.
test.each([
  ['expiring', false, '🟡 מסיים בקרוב'],
  ['constructor', false, '⚪ לא ידוע'],
  [null, true, '⚪ לא ידוע'],
  ['active', true, '❄️ מוקפא'],
  ['pending', true, '⏳ ממתין לתשלום'],
])('a package that is %s, frozen: %s, reads %s', (status, isFrozen, label) => {
  expect(packageStatus(status, isFrozen, '⚪ לא ידוע').label).toBe(label)
})

test('a package may be overpaid and overused', () => {
  expect(owed({ amount_total: 500, amount_paid: 600, months_paid: 0 })).toBe(0)
  // The 100 is not added to the 333.33 paid through months: 500 − 333.33 = 166.67, rounded to 167.
  expect(owed({ amount_total: 500, amount_paid: 100, months_paid: 333.33 })).toBe(167)
  expect(meetingsLeft({ sessions_total: 10, sessions_used: 12 })).toBe(-2)
})
