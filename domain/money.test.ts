import { expect, test } from 'vitest'
import { debtStatusLabel, historyOf, isOverdue } from './debts.ts'
import { meetingsLeft, owed, packageEnd, packageStatusLabel } from './packages.ts'
import { vatOf } from './receipts.ts'
import { scheduleSums, splitMonths } from './schedule.ts'

test.each([
  [0, '🟢 אין חוב'],
  [500, '🟠 חוב קטן'],
  [500.01, '🔴 חוב משמעותי'],
  [-250, '🟢 אין חוב · זכות 250 ₪'],
])('a balance of %d is shown as %s', (balance, label) => {
  expect(debtStatusLabel(balance)).toBe(label)
})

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
  const ledger = [
    movement('charge', 0.1, 'approved', 1),
    movement('charge', 0.2, 'approved', 2),
    movement('payment', 300, 'pending', 3),
    movement('payment', 200, 'rejected', 4),
  ]
  expect(historyOf(ledger)).toEqual({ charged: 0.3, paid: 0, lastChangeAt: '2026-03-12T09:00:00+00:00' })
})

const month = (id: number, amount = 480, more: object = {}) => ({
  id,
  seq: id,
  total: 12,
  period: '2026-01-05',
  period_start: `2026-0${id}-05`,
  amount,
  paid: true,
  charge_id: null as number | null,
  is_dropped: false,
  ...more,
})
test('a schedule lists earlier periods first, and is rounded only after adding up', () => {
  const period = '2026-05-05'
  const months = [
    month(5, 333.33, { seq: 1, period }),
    month(2, 333.33),
    month(6, 333.33, { seq: 2, paid: false, period }),
  ]
  expect(scheduleSums(months)).toEqual({ count: 3, paidCount: 2, total: 1000, paid: 667 })
  const open = month(3, 333.33, { seq: 2, paid: false })
  const hidden = [
    { ...open, charge_id: 8 },
    { ...open, is_dropped: true },
  ]
  const split = (hasPeriod: boolean) => {
    const { current, earlier } = splitMonths([...months, open, ...hidden], hasPeriod)
    return [current, earlier].map((some) => some.map(({ id }) => id))
  }
  expect(split(true)).toEqual([[2, 5, 6], [3]])
  expect(split(false)).toEqual([
    [2, 5],
    [3, 6],
  ])
})

test.each([
  [{ amount: 118, biz_type: 'licensed', vat_rate: 18 }, '100.000', '18.000'],
  [{ amount: 100, biz_type: 'licensed', vat_rate: 18 }, '84.746', '15.254'],
  [{ amount: 100, biz_type: 'licensed', vat_rate: 0 }, undefined, undefined],
  [{ amount: 100, biz_type: 'exempt', vat_rate: 18 }, undefined, undefined],
  [{ amount: 100, biz_type: null, vat_rate: null }, undefined, undefined],
])('the amount includes VAT: %j', (taxed, before, vat) => {
  const found = vatOf(taxed)
  expect([found?.before.toFixed(3), found?.vat.toFixed(3)]).toEqual([before, vat])
})

test('a package may be overpaid and overused, and its end date rolls over after a short month', () => {
  expect(owed({ amount_total: 500, amount_paid: 600, months_paid: 0 })).toBe(0)
  expect(owed({ amount_total: 500, amount_paid: 100, months_paid: 333.33 })).toBe(167)
  expect(meetingsLeft({ sessions_total: 10, sessions_used: 12 })).toBe(-2)
  expect([packageEnd('2026-01-31', 1), packageEnd('2026-01-15', 6)]).toEqual(['2026-03-03', '2026-07-15'])
  expect([
    packageStatusLabel('expiring'),
    packageStatusLabel('constructor'),
    packageStatusLabel(null, '⚪ לא ידוע'),
  ]).toEqual(['🟡 מסיים בקרוב', '⚪ אין חבילה', '⚪ לא ידוע'])
})
