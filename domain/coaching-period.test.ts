import { expect, test } from 'vitest'
import { newPeriodEnd, packageEndOf } from './coaching-period.ts'

const stored = {
  coaching_start: '2026-10-01',
  plan_type: 'ליווי 3 חודשים',
  coaching_end: '2027-01-01',
  frozen_until: null,
}
/** The end has moved by the 14 days of a freeze, 6 of which are left. */
const frozen = { ...stored, coaching_end: '2027-01-15', frozen_until: '2026-12-16' }

test.each<[string, Parameters<typeof newPeriodEnd>[0], object, string | null]>([
  ['another plan', stored, { plan_type: 'ליווי חודשי' }, '2026-11-01'],
  ['another plan after a freeze keeps its days', frozen, { plan_type: 'ליווי 4 חודשים' }, '2027-02-15'],
  ['a corrected start after a freeze, too', frozen, { coaching_start: '2026-10-03' }, '2027-01-17'],
  [
    'a renewal while frozen includes the days that are left',
    frozen,
    { coaching_start: '2026-12-10' },
    '2027-03-16',
  ],
  [
    'a renewal after the freeze begins anew',
    { ...frozen, frozen_until: '2026-12-01' },
    { coaching_start: '2026-12-10' },
    '2027-03-10',
  ],
  [
    'an end that was brought forward',
    { ...stored, coaching_end: '2026-12-01' },
    { plan_type: 'ליווי 4 חודשים' },
    '2027-02-01',
  ],
  [
    'the first plan after a manual one, while frozen, includes the days that are left',
    { ...frozen, plan_type: null },
    { plan_type: 'ליווי 3 חודשים' },
    '2027-01-07',
  ],
  ['a manual plan has no computed end', stored, { plan_type: '' }, null],
])('%s', (_, before, change, end) => {
  expect(newPeriodEnd(before, { ...before, ...change }, '2026-12-10')).toBe(end)
})

test('a package lasts as long as the coaching that was renewed or frozen since', () => {
  const trainee = { client_type: 'coaching', coaching_end: '2027-01-15' }
  const end = (end_date: string | null, client_type = 'coaching') =>
    packageEndOf({ end_date }, { ...trainee, client_type })
  expect([end('2027-01-01'), end('2027-02-01'), end(null)]).toEqual(['2027-01-15', '2027-02-01', null])
  expect(end('2027-01-01', 'studio')).toBe('2027-01-01')
})
