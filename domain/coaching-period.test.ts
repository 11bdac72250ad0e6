/*
 * Checks what becomes of a coaching period when its start, plan or end is edited, and when it is
 * renewed, frozen or taken back. The tables spread small changes over a few shared rows, and pass
 * in the current day where a function needs it. Another start is ambiguous: `meaningsOf` lists
 * what it can mean, and `likelyMeaning` picks one or none. The choice is expressed as a value of
 * `periods`, which `newPeriodEnd` takes into account for the new end.
 */
import { expect, test } from 'vitest'
import {
  type EarlierPeriod,
  hasPeriod,
  leavesEarly,
  likelyMeaning,
  meaningsOf,
  newPeriodEnd,
  packageEndOf,
  runningPeriod,
  willRenew,
} from './coaching-period.ts'

/**
 * `periods` is what an edit is compared with: 4 again is a correction, 5 a renewal, and 3 takes
 * the last renewal back. The period ends on the day on which the next one would start, 1 January.
 */
const stored = {
  client_type: 'coaching',
  coaching_start: '2026-10-01',
  plan_type: 'ליווי 3 חודשים',
  coaching_end: '2027-01-01',
  frozen_until: null as string | null,
  periods: 4,
  period_months: 3,
  has_own_dates: true,
  last_auto_renew_at: null as string | null,
  earlier_period: null as EarlierPeriod | null,
  was_over: false,
  created_at: '2026-09-30T08:00:00Z',
}
/** What a renewal on 1 October has replaced: a month with five days of a freeze. */
const september: EarlierPeriod = {
  coaching_start: '2026-08-27',
  coaching_end: '2026-10-02',
  plan_type: 'ליווי חודשי',
  subscription_price: 450,
  period_months: 1,
  entered: null,
}
/** The end has moved by the 14 days of a freeze, 6 of which are left. */
const frozen = { ...stored, coaching_end: '2027-01-15', frozen_until: '2026-12-16' }
/** Three months that were changed to a monthly plan after all of them had begun. */
const shortened = { ...stored, plan_type: 'ליווי חודשי' }
/**
 * The third month of `stored` began on 1 December, and the freeze in `frozen` has six days to go,
 * until the 16th. The expected dates depend on both.
 */
const today = '2026-12-10'

// Four months from 1 October end on 1 February, and the 14 days of a freeze make it the 15th. A
// monthly plan keeps the end of 1 January, because the third month has begun. An end of 20
// December stays when the start moves, as it is 12 days short of the plan. 31 December is only one
// day short and counts as the full plan, so the end becomes 3 January.
test.each<[string, typeof stored, Partial<typeof stored>, string | null]>([
  ['a longer plan', stored, { plan_type: 'ליווי 4 חודשים' }, '2027-02-01'],
  ['a shorter plan keeps the months that have begun', stored, { plan_type: 'ליווי חודשי' }, '2027-01-01'],
  [
    'a shorter plan ends those to come',
    { ...stored, coaching_start: '2026-12-01', coaching_end: '2027-03-01' },
    { plan_type: 'ליווי חודשי' },
    '2027-01-01',
  ],
  ['a plan that was shortened by mistake', shortened, { plan_type: 'ליווי 3 חודשים' }, '2027-01-01'],
  ['a corrected start after a shorter plan', shortened, { coaching_start: '2026-10-03' }, '2027-01-03'],
  ['another plan after a freeze keeps its days', frozen, { plan_type: 'ליווי 4 חודשים' }, '2027-02-15'],
  ['a start that is put off, too', frozen, { coaching_start: '2026-11-03' }, '2027-02-17'],
  [
    'a renewal while frozen includes the days that are left',
    frozen,
    { coaching_start: today, periods: 5 },
    '2027-03-16',
  ],
  [
    'a renewal after the freeze begins anew',
    { ...frozen, frozen_until: '2026-12-01' },
    { coaching_start: today, periods: 5 },
    '2027-03-10',
  ],
  [
    'a renewal that is taken back restores the earlier end',
    { ...stored, earlier_period: september },
    { coaching_start: '2026-08-27', plan_type: 'ליווי חודשי', periods: 3 },
    '2026-10-02',
  ],
  [
    'a renewal that is taken back while frozen includes the days that are left',
    { ...frozen, earlier_period: september },
    { coaching_start: '2026-08-27', plan_type: 'ליווי חודשי', periods: 3 },
    '2026-10-03',
  ],
  [
    'with another start, it keeps the days of the freeze',
    { ...stored, earlier_period: september },
    { coaching_start: '2026-09-01', plan_type: 'ליווי חודשי', periods: 3 },
    '2026-10-06',
  ],
  [
    'the first dates of a new coach, too',
    { ...frozen, frozen_until: null, has_own_dates: false },
    { coaching_start: today },
    '2027-03-10',
  ],
  [
    'an end that was brought forward',
    { ...stored, coaching_end: '2026-12-01' },
    { plan_type: 'ליווי 4 חודשים' },
    '2027-02-01',
  ],
  [
    'another start for somebody who leaves early',
    { ...stored, coaching_end: '2026-12-20' },
    { coaching_start: '2026-10-03' },
    '2026-12-20',
  ],
  [
    'another start for a month whose last day is counted',
    { ...stored, coaching_end: '2026-12-31' },
    { coaching_start: '2026-10-03' },
    '2027-01-03',
  ],
  [
    'the same start and plan as stored, whatever the end is',
    { ...stored, coaching_end: '2026-12-31' },
    {},
    '2026-12-31',
  ],
  [
    'the first plan after a manual one, while frozen, includes the days that are left',
    { ...frozen, plan_type: '', period_months: 0 },
    { plan_type: 'ליווי 3 חודשים' },
    '2027-01-07',
  ],
  ['a manual plan has no computed end', stored, { plan_type: '' }, null],
])('the end of a period: %s', (_, before, change, end) => {
  // The second argument is the whole row after the edit, so its `periods` tells a renewal from a
  // correction. A renewal on 10 December ends on 10 March, or on 16 March with six frozen days
  // left. One taken back with a start of 1 September ends on 1 October plus the five days of the
  // earlier freeze: 6 October.
  expect(newPeriodEnd(before, { ...before, ...change }, today)).toBe(end)
})

test('a shorter plan also keeps a month that has begun on the last day of a short month', () => {
  const before = { ...stored, coaching_start: '2026-08-31', coaching_end: '2026-12-31', period_months: 4 }
  const change = { ...before, plan_type: 'ליווי חודשי' }
  // With rollover, the months after the first begin on 1 October, 31 October and 1 December.
  // Still, 30 November already counts as the start of the fourth, which keeps the end at 31
  // December. A day earlier, only three have begun, and the end is 1 December.
  const ends = ['2026-11-29', '2026-11-30'].map((day) => newPeriodEnd(before, change, day))
  expect(ends).toEqual(['2026-12-01', '2026-12-31'])
})

const monthly = {
  ...stored,
  plan_type: 'ליווי חודשי',
  period_months: 1,
  coaching_start: '2026-11-12',
  coaching_end: '2026-12-12',
}
const october = { ...september, coaching_start: '2026-10-12', coaching_end: '2026-11-12' }
const renewed = { ...monthly, earlier_period: october }
/** A night has renewed the first period, which was entered 15 days late. */
const renewedLate = {
  ...renewed,
  last_auto_renew_at: '2026-11-13',
  earlier_period: { ...october, entered: '2026-10-27' },
}
type Meaning = 'correction' | 'renewal' | 'taken back'
const [correction, renewal, back] = ['correction', 'renewal', 'taken back'] as const

// After the row come the new start, whether the plan changes too, the likely meaning and the
// possible ones. 20 November is 8 days after the start and 22 before the end: a correction. 3
// December is 21 after and 9 before: a renewal. 14 October is two days from the earlier start, so
// the renewal is taken back. Null means that no meaning is picked.
test.each<[string, typeof stored, string, isNew: boolean, Meaning | null, Meaning[]]>([
  ['a few days later', monthly, '2026-11-20', false, correction, [correction, renewal]],
  ['nearer to the end, in its last week', monthly, '2026-12-03', false, renewal, [correction, renewal]],
  ['on the last day', monthly, '2026-12-12', false, renewal, [correction, renewal]],
  ['weeks after the last day', monthly, '2027-01-20', false, renewal, [correction, renewal]],
  [
    'three weeks after the start of a long period',
    stored,
    '2026-10-22',
    false,
    correction,
    [correction, renewal],
  ],
  [
    'the same, with another plan, long before the end',
    stored,
    '2026-10-22',
    true,
    null,
    [correction, renewal],
  ],
  [
    'the same, a week before the end',
    { ...stored, coaching_end: '2026-12-17' },
    '2026-10-22',
    true,
    renewal,
    [correction, renewal],
  ],
  [
    'nearer to the end, for somebody who was added today',
    { ...monthly, created_at: `${today}T09:00:00` },
    '2026-12-03',
    false,
    null,
    [correction, renewal],
  ],
  [
    'after the end of a period that was over when the trainee was added',
    { ...monthly, coaching_end: '2026-12-09', was_over: true },
    today,
    false,
    null,
    [correction, renewal],
  ],
  [
    'in the first two weeks, with another plan',
    stored,
    '2026-10-14',
    true,
    correction,
    [correction, renewal],
  ],
  ['earlier than a first period', monthly, '2026-08-01', false, correction, [correction]],
  [
    'before the period has begun',
    { ...monthly, coaching_start: '2026-12-11' },
    '2027-01-20',
    true,
    correction,
    [correction],
  ],
  ['near the start of the period before', renewed, '2026-10-14', false, back, [correction, back]],
  ['the same, with another plan', renewed, '2026-10-14', true, back, [correction, back]],
  ['after a renewal', renewed, '2026-11-14', false, correction, [correction, renewal, back]],
  [
    'after a night has renewed a first period that was entered late',
    renewedLate,
    '2026-11-14',
    true,
    null,
    [correction, renewal, back],
  ],
  [
    'after the coach has renewed it',
    { ...renewedLate, last_auto_renew_at: null },
    '2026-11-14',
    false,
    correction,
    [correction, renewal, back],
  ],
  [
    'after a night has renewed a first period that was entered in time',
    { ...renewedLate, earlier_period: { ...october, entered: '2026-10-25' } },
    '2026-11-14',
    false,
    correction,
    [correction, renewal, back],
  ],
  ['by a new coach', { ...monthly, has_own_dates: false }, '2026-12-10', false, correction, []],
  ['after a punch card', { ...monthly, client_type: 'studio' }, '2026-12-10', false, correction, []],
  ['not at all', renewedLate, renewedLate.coaching_start, false, correction, []],
])('what another start means: %s', (_, before, start, isNew, meaning, all) => {
  // Translates `periods` by its distance from the stored 4. Null passes through, and an unexpected
  // number matches no name and fails the check.
  const nameOf = (periods: number | null) => periods && { 3: back, 4: correction, 5: renewal }[periods]
  // Two weeks divide the late entry from the one in time: 27 October is 15 days after the start of
  // `october`, and 25 October is 13.
  expect(nameOf(likelyMeaning(before, start, isNew, today))).toBe(meaning)
  // The list can be empty although a meaning is likely: for a new coach, after a punch card, or
  // when the start hasn't changed. Its order is checked too.
  expect(meaningsOf(before, start, today).map(({ periods }) => nameOf(periods))).toEqual(all)
})

/** The plan ended yesterday, and a freeze has added a month. */
const thawed = { ...monthly, coaching_start: '2026-11-09', coaching_end: '2027-01-09' }

// Early means more than one day before the end of the full plan, freeze included: 8 January is one
// day short of 9 January and isn't early. 30 December is one day before the stored end, but two
// before the plan's own, 1 January, so it is. If the start moves to 1 December, the month from
// there counts, and 20 December is early.
test.each<[string, typeof stored, Partial<typeof stored>, boolean | null]>([
  ['today', thawed, { coaching_end: today }, true],
  ['yesterday', thawed, { coaching_end: '2026-12-09' }, true],
  ['five days early', thawed, { coaching_end: '2027-01-04' }, true],
  ['on the day before the last one', thawed, { coaching_end: '2027-01-08' }, false],
  ['later', thawed, { coaching_end: '2027-01-20' }, false],
  ['today, a day early', { ...monthly, coaching_end: '2026-12-11' }, { coaching_end: today }, true],
  [
    'two days early, and the stored end is the last day',
    { ...stored, coaching_end: '2026-12-31' },
    { coaching_end: '2026-12-30' },
    true,
  ],
  ['with a shorter plan', stored, { plan_type: 'ליווי חודשי', coaching_end: '2027-01-01' }, false],
  [
    'before a later start’s plan does',
    monthly,
    { coaching_start: '2026-12-01', coaching_end: '2026-12-20' },
    true,
  ],
  ['at any time of a manual plan', { ...stored, plan_type: '' }, { coaching_end: '2026-11-01' }, null],
])('a trainee leaves early if the end is typed %s: %s', (_, before, change, isEarly) => {
  expect(leavesEarly(before, { ...before, ...change }, today)).toBe(isEarly)
})

// `was_over` stops the renewal only together with an end in the past. With the end of `stored`, 1
// January, the same flag has no effect.
test.each<[string, boolean, Partial<Parameters<typeof willRenew>[0]>]>([
  ['a period that runs', true, {}],
  ['a period that has ended', true, { coaching_end: '2026-12-01' }],
  [
    'a period that was over when the trainee was added',
    false,
    { coaching_end: '2026-12-01', was_over: true },
  ],
  ['the running period that has replaced it', true, { was_over: true }],
  ['a manual plan', false, { plan_type: null }],
  ['a punch card', false, { client_type: 'studio' }],
  ['a trainee who hasn’t said yes', false, { is_asked: true }],
  ['a trainee whose renewal is off', false, { auto_renew: false }],
])('the nights renew %s: %s', (_, renews, change) => {
  expect(willRenew({ ...stored, is_asked: false, auto_renew: true, ...change }, today)).toBe(renews)
})

test('a package lasts as long as the coaching that was renewed or frozen since', () => {
  const trainee = { client_type: 'coaching', coaching_end: '2027-01-15' }
  const end = (end_date: string | null, client_type = 'coaching') =>
    packageEndOf({ end_date }, { ...trainee, client_type })
  // The later of the two ends counts, and a package without an end stays without one.
  expect([end('2027-01-01'), end('2027-02-01'), end(null)]).toEqual(['2027-01-15', '2027-02-01', null])
  // A punch card keeps its own end, whatever `coaching_end` says.
  expect(end('2027-01-01', 'studio')).toBe('2027-01-01')
})

// Either own dates or a plan is enough, except for a punch card, whose dates don't count even if
// they are its own.
test.each<[string, boolean, Parameters<typeof hasPeriod>[0]]>([
  ['a coach’s own dates', true, { client_type: 'coaching', has_own_dates: true, plan_type: null }],
  [
    'a plan that goes on with another coach',
    true,
    { client_type: null, has_own_dates: false, plan_type: 'ליווי שנתי' },
  ],
  [
    'the days of a self-serve track, after the move to a coach',
    false,
    { client_type: 'coaching', has_own_dates: false, plan_type: null },
  ],
  ['a self-serve track', true, { client_type: 'freelancer', has_own_dates: true, plan_type: null }],
  ['a punch card', false, { client_type: 'studio', has_own_dates: true, plan_type: null }],
])('the dates of %s count: %s', (_, counts, trainee) => {
  expect(hasPeriod(trainee)).toBe(counts)
})

// The period is repeated from its stored end, so a freeze shifts the later ones too: 24 October
// leads to 24 December. A repeated period that would end on 30 December has already given way to
// the next, but a stored end on that very day gives null. So do a period to come, a manual plan
// and a missing start.
test.each<[string, start: string, end: string, plan: string | null, running: string | null]>([
  ['one month, since September', '2026-09-14', '2026-10-14', 'ליווי חודשי', '2026-12-14 2027-01-14'],
  ['three months, since last year', '2025-02-01', '2025-05-01', 'ליווי 3 חודשים', '2026-11-01 2027-02-01'],
  ['renewed today', '2026-10-30', '2026-11-30', 'ליווי חודשי', '2026-12-30 2027-01-30'],
  ['a freeze has moved the end', '2026-09-14', '2026-10-24', 'ליווי חודשי', '2026-12-24 2027-01-24'],
  ['today is its last day', '2026-11-30', '2026-12-30', 'ליווי חודשי', null],
  ['not begun yet', '2027-02-01', '2027-03-01', 'ליווי חודשי', null],
  ['a manual plan', '2026-09-14', '2026-10-14', null, null],
  ['without a start', '', '2026-10-14', 'ליווי חודשי', null],
])('the period that runs on 30 December: %s', (_, start, end, plan, running) => {
  const found = runningPeriod({ start, end, plan }, '2026-12-30')
  expect(found && `${found.start} ${found.end}`).toBe(running)
})
