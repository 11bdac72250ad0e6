import { describe, expect, test } from 'vitest'
import { balanceOf, debtStatusLabel, getDebtInfo } from './debts.ts'
import { meetingsLeft, owed, packageEnd, packageStatusLabel } from './packages.ts'
import { vatOf } from './receipts.ts'
import { possibleDuplicates, repricedMonths, scheduleSums, splitMonths } from './schedule.ts'

const movement = (type: string, amount: number, more: object = {}) => ({
  id: 1,
  type,
  amount,
  status: 'approved',
  txn_date: '2026-03-10',
  created_at: '2026-03-10T09:00:00+00:00',
  receipt_id: null as number | null,
  ...more,
})

describe('a balance', () => {
  test.each([
    [[], 0, '🟢 אין חוב'],
    [[['charge', 500]], 500, '🟠 חוב קטן'],
    [[['charge', 500.01]], 500.01, '🔴 חוב משמעותי'],
    [
      [
        ['charge', 100],
        ['payment', 350],
      ],
      -250,
      '🟢 אין חוב · זכות 250 ₪',
    ],
    [
      [
        ['charge', 0.1],
        ['charge', 0.2],
        ['payment', 0.3],
      ],
      0,
      '🟢 אין חוב',
    ],
    [
      [
        ['charge', 1000],
        ['payment', 333.33],
        ['payment', 333.33],
        ['payment', 333.33],
      ],
      0, // an agora is left of the price
      '🟢 אין חוב',
    ],
  ] as [[string, number][], number, string][])('of %j is %d: %s', (rows, balance, label) => {
    expect(balanceOf(rows.map(([type, amount]) => ({ type, amount })))).toBe(balance)
    expect(debtStatusLabel(balance)).toBe(label)
  })

  test('counts only approved movements', () => {
    const rows = [
      movement('charge', 1000),
      movement('payment', 300, { status: 'pending' }),
      movement('payment', 200, { status: 'rejected' }),
    ]
    expect(getDebtInfo(rows)).toMatchObject({ balance: 1000, charged: 1000, paid: 0 })
  })

  test.each([
    ['2026-06-09T11:59:00', 0, false],
    ['2026-06-09T12:01:00', 0, true],
    ['2026-06-09T12:01:00', 100, false],
  ])('is overdue 30 days after the noon of the first charge: %s, paid %d', (now, paid, overdue) => {
    const rows = [movement('charge', 100, { txn_date: '2026-05-10' }), movement('payment', paid)]
    expect(getDebtInfo(rows, new Date(now).getTime()).overdue).toBe(overdue)
  })

  test('is overdue from the first charge on, even if that charge was paid', () => {
    const rows = [
      movement('charge', 100),
      movement('payment', 100),
      movement('charge', 50, { txn_date: '2026-04-20', created_at: '2026-04-20T09:00:00+00:00' }),
    ]
    expect(getDebtInfo(rows, new Date('2026-04-21T12:00:00').getTime())).toMatchObject({
      balance: 50,
      overdue: true,
      lastChangeAt: '2026-04-20T09:00:00+00:00',
    })
  })
})

const month = (id: number, amount = 480, more: object = {}) => ({
  id,
  seq: id,
  total: 12,
  period_start: `2026-0${id}-05`,
  period_end: `2026-0${id + 1}-05`,
  amount,
  paid: true,
  receipt_id: id * 10,
  other_payments: [2],
  other_receipts: [32],
  paid_with: [] as number[],
  charge_id: null as number | null,
  is_dropped: false,
  ...more,
})
const receipt = (id: number, receipt_date: string, more: object = {}) => ({
  id,
  amount: 480,
  receipt_date,
  cancelled_at: null as string | null,
  ...more,
})

test.each([
  ['a payment that the trainee reported', [movement('payment', 480)], [], 1],
  ['a payment awaiting approval', [movement('payment', 480, { status: 'pending' })], [], 1],
  ['a rejected payment', [movement('payment', 480, { status: 'rejected' })], [], 0],
  ['a payment of another amount', [movement('payment', 479)], [], 0],
  ['a charge', [movement('charge', 480)], [], 0],
  [
    'a payment on the first day of the next month',
    [movement('payment', 480, { txn_date: '2026-04-05' })],
    [],
    0,
  ],
  ['a payment that belongs to a receipt', [movement('payment', 480, { receipt_id: 30 })], [], 0],
  ['a payment that the coach has marked as other money', [movement('payment', 480, { id: 2 })], [], 0],
  ['a payment that has already paid a month', [movement('payment', 480, { id: 7 })], [], 0],
  ['a receipt that the coach has marked as other money', [], [receipt(32, '2026-03-05')], 0],
  ['a receipt written by hand', [], [receipt(31, '2026-03-05')], 1],
  ['the month’s own receipt', [], [receipt(30, '2026-03-05')], 0],
  ['a cancelled receipt', [], [receipt(31, '2026-03-05', { cancelled_at: '2026-03-06' })], 0],
  [
    'a payment in place of the month’s cancelled receipt',
    [movement('payment', 480)],
    [receipt(30, '2026-03-05', { cancelled_at: '2026-03-06' })],
    0,
  ],
])('possible duplicates of a paid month: %s', (_what, payments, receipts, many) => {
  const found = possibleDuplicates(
    [month(2, 480, { paid_with: [7] }), month(3), month(4, 480, { paid: false, receipt_id: null })],
    payments,
    receipts,
  )
  expect([...found.keys()]).toEqual(many ? [3] : [])
})

test.each([
  ['less than one month costs', 400, {}, [2]],
  ['less than all months that are left cost', 1300, {}, [2, 3, 4]],
  ['more than one month costs', 550, {}, [2]],
  ['a small sum', 200, {}, []],
  ['a large sum', 3000, {}, []],
  ['what a month is already charged with', 400, { id: 9 }, []],
  ['less than one month costs, long before it begins', 400, { txn_date: '2026-01-10' }, []],
])('months that a new charge may be for at another price: %s', (_what, amount, more, ids) => {
  const open = { paid: false }
  const months = [
    month(1, 480, { charge_id: 9 }),
    month(2, 480, open),
    month(3, 480, open),
    month(4, 480, open),
  ]
  const charge = { id: 1, amount, txn_date: '2026-02-10', ...more }
  expect(repricedMonths(months, charge).map(({ id }) => id)).toEqual(ids)
})

test('a charge at another price may be for a month that is about to begin', () => {
  const next = month(2, 480, { paid: false, period_start: '2099-02-05', period_end: '2099-03-05' })
  const charge = { id: 1, amount: 400, txn_date: '2099-02-01' }
  expect(repricedMonths([month(1), next], charge)).toEqual([next])
})

test('a free month has no duplicates, even beside a payment of 0', () => {
  expect(possibleDuplicates([month(3, 0)], [movement('payment', 0)], []).size).toBe(0)
})

test('a schedule lists earlier periods first, and is rounded only after adding up', () => {
  const months = [month(5, 333.33, { seq: 1 }), month(2, 333.33), month(6, 333.33, { seq: 2, paid: false })]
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
