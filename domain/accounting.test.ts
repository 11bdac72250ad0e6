/*
 * Pins down where an accounting period begins and how its entries are grouped into months or
 * weeks. Today's date is passed in as text, so the results don't depend on the clock.
 */
import { expect, test } from 'vitest'
import { type AccountingPeriod, accountingPeriodStart, sumsByPeriod } from './accounting.ts'

// Three months before 31 May would be 31 February. As February 2026 has 28 days, the surplus three
// days run on to 3 March.
test.each<[AccountingPeriod, string, string]>([
  ['1m', '2026-12-25', '2026-11-25'],
  ['3m', '2026-05-31', '2026-03-03'],
  ['12m', '2026-12-25', '2025-12-25'],
  ['ytd', '2026-12-25', '2026-01-01'],
])('the period %s, seen on %s, begins on %s', (period, today, start) =>
  expect(accountingPeriodStart(period, today)).toBe(start),
)

test('a period is split into months, a single month into weeks, and entries dated ahead are included', () => {
  const income = [
    { day: '2026-10-30', amount: 0.1 },
    { day: '2026-12-01', amount: 0.2 },
    { day: '2026-12-25', amount: 0.1 },
    { day: '2027-01-03', amount: 5 },
  ]
  const expenses = [{ day: '2026-11-02', amount: 7 }]
  // The first part begins with the period, not with its month. In December, 0.2 + 0.1 must give
  // exactly 0.3, which plain floating-point addition misses.
  expect(sumsByPeriod('3m', income, expenses, '2026-12-25')).toEqual([
    { from: '2026-09-25', income: 0, expenses: 0 },
    { from: '2026-10-01', income: 0.1, expenses: 0 },
    { from: '2026-11-01', income: 0, expenses: 7 },
    { from: '2026-12-01', income: 0.3, expenses: 0 },
    { from: '2027-01-01', income: 5, expenses: 0 },
  ])
  const weeks = sumsByPeriod('1m', [], [], '2026-12-25').map(({ from }) => from)
  expect(weeks).toEqual(['2026-11-25', '2026-12-02', '2026-12-09', '2026-12-16', '2026-12-23'])
})
