/*
 * Checks the day counts and the rules by which coaching ends, renews, locks or thaws. The
 * functions for dates and renewal get their input as arguments. The others read the trainee and
 * the coach from the shared `app`, so their tests first put both there with `know`, replacing what
 * the test before left behind. Nothing reaches a database, because the backend and the settings
 * are stubs.
 */
import { expect, test, vi } from 'vitest'
import { currentDay } from '../../../../domain/calendar.ts'
import { coachRow, hasCoach } from '../../coach.ts'
import { app, type Coach, ownTrainee, type Trainee } from '../../state.ts'
import {
  awaitsPeriod,
  contentIsLocked,
  daysInAll,
  daysLeft,
  isRenewing,
  renewsByItself,
  showsTrack,
} from './period.ts'
import { endedFreeze } from './unfreeze.ts'

// Vitest lifts `vi.mock` above the imports, so the modules under test load with the stubs already
// in place.
vi.mock('../../../backend.ts', () => ({ sb: {} }))
// Returns a handle but never runs the callback, so whatever is put off to the next frame doesn't
// happen during these tests.
vi.stubGlobal('requestAnimationFrame', () => 1)
// The rules compare `coach_email` with this address to recognise the owner, so it must equal the
// one in the tables below.
vi.mock('../../../settings.ts', () => ({ settings: { adminEmail: 'owner@example.test' } }))

// Part of a day counts as a whole one: from 10:00 UTC on 25 December to 1 January it is 6 days and
// 14 hours, which gives 7.
test.each([
  ['2026-12-25', '2026-12-25T01:00:00Z', 0, 'the last date counts as ended'],
  ['2026-12-25', '2026-12-24T23:59:59Z', 1, 'until 00:00 UTC of the last date'],
  ['2027-01-01', '2026-12-25T10:00:00Z', 7, 'noon in Israel, seven calendar days ahead'],
  ['2026-12-20', '2026-12-25T10:00:00Z', -5, 'ended five days ago'],
])('%s at %s has %i days left: %s', (coaching_end, now, days) => {
  // Adding 0 turns -0 into 0. In the first row, one hour past the end rounds up to -0, which
  // `toBe` tells apart from 0.
  expect(daysLeft({ coaching_end }, Date.parse(now)) + 0).toBe(days)
})

// The difference of the dates is 0 here and is raised to 1, so the countdown's ring never gets a
// maximum of 0.
test('a period that ends on its first day has one day', () => {
  expect(daysInAll({ coaching_start: '2026-03-01', coaching_end: '2026-03-01' })).toBe(1)
})

// In the third column `undefined` means that the coach isn't loaded yet, and `null` that the
// lookup found no row. Only `null` stops the renewal, unless the address is the owner's.
test.each<[string, Partial<Trainee>, { role: string } | null | undefined, boolean]>([
  ['only by hand when auto-renewal is off', { auto_renew: false }, { role: 'senior' }, false],
  ['automatically', {}, { role: 'regular' }, true],
  ['automatically while the coach is not loaded yet', {}, undefined, true],
  ['only by hand when the plan has no number of months', { plan_type: null }, { role: 'senior' }, false],
  ['not after the coach was removed', {}, null, false],
  ['only after the coach is approved', {}, { role: 'pending' }, false],
])('a period is renewed %s', (_how, more, coach, renews) => {
  const trainee = { coach_email: 'coach@example.test', plan_type: 'ליווי חודשי', auto_renew: true }
  expect(renewsByItself({ ...trainee, frozen_until: null, ...more }, coach)).toBe(renews)
})

// The last two columns are separate answers: a removed coach leaves the plan locked and the
// trainee without a coach, while the owner counts as a coach although the row is `null`. Automatic
// renewal is off, so it can't keep a plan open.
test.each<[string, Partial<Trainee>, object | null, boolean, boolean]>([
  ['a coach', {}, { role: 'senior' }, true, true],
  ['a coach who was removed', {}, null, false, true],
  ['nobody', { coach_email: null }, null, false, true],
  ['the owner, who has no row in `coaches`', { coach_email: 'owner@example.test' }, null, true, true],
  ['a studio, with only a punch card', { client_type: 'studio' }, { role: 'studio_owner' }, true, false],
])('after the period has ended, for a trainee of %s', (_whom, more, coach, isCoached, isLocked) => {
  const trainee = {
    coach_email: 'coach@example.test',
    coaching_end: '2026-01-01',
    auto_renew: false,
    ...more,
  }
  // The lock is measured against the real clock, so the default `coaching_end` has to lie in the
  // past.
  ownTrainee.know(app, trainee as Trainee)
  coachRow.know(app, coach as Coach | null)
  expect([hasCoach(), contentIsLocked()]).toEqual([isCoached, isLocked])
})

// With automatic renewal the plan stays open in both cases, and `was_over` alone decides between
// waiting for the coach and waiting for the night.
test.each([
  [
    'in a trainee’s first period here, which the coach has to replace by the running one',
    true,
    true,
    'open, awaited',
  ],
  ['in any later period, until the night renews it', true, false, 'open, renewing'],
  ['without automatic renewal', false, true, 'locked'],
])('after the last day %s', (_, auto_renew, was_over, expected) => {
  const trainee = {
    coach_email: 'coach@example.test',
    coaching_end: '2026-01-01',
    plan_type: 'ליווי חודשי',
    frozen_until: null,
  }
  ownTrainee.know(app, { ...trainee, auto_renew, was_over } as Trainee)
  coachRow.know(app, { role: 'senior' } as Coach)
  // The order of these keys is the order of the words in the expected text.
  const states = {
    locked: contentIsLocked(),
    open: !contentIsLocked(),
    renewing: isRenewing(),
    awaited: awaitsPeriod(),
  }
  // Joins the names of the states that hold, so one comparison also catches a state that shouldn't
  // hold: `open` and `renewing` give "open, renewing".
  expect(
    Object.entries(states)
      .flatMap(([name, is]) => (is ? name : []))
      .join(', '),
  ).toBe(expected)
})

const owner = 'owner@example.test'
/**
 * Dated today, so that the request doesn't count as lapsed, which would make `hasAskedForTrack`
 * ignore it.
 */
const waits = { freelancer_status: 'pending', pending_since: currentDay() }

// Two ways lead to `true`: being on one's own, or having a request that waits. With an end in 2099
// the coaching isn't over, so even the waiting request no longer counts. The owner's address alone
// isn't enough either: without own dates, the trainee is on their own.
test.each<[string, Partial<Trainee>, object | null, boolean]>([
  ['a coach', {}, { role: 'senior' }, false],
  ['a coach, and an own request that waits', waits, { role: 'senior' }, true],
  [
    'a coach with whom they renewed after such a request',
    { ...waits, coaching_end: '2099-01-01' },
    {},
    false,
  ],
  ['a coach, and earlier a track', { freelancer_since: '2025-01-01' }, { role: 'senior' }, false],
  ['the owner, and earlier a track', { freelancer_since: '2025-01-01', coach_email: owner }, null, false],
  [
    'nobody since a track: the row only names the owner',
    { freelancer_since: '2025-01-01', coach_email: owner, has_own_dates: false },
    null,
    true,
  ],
  ['a coach who was removed', {}, null, true],
])(
  'the app shows the self-serve track, once the coaching is over, to whoever has %s',
  (_, more, coach, is) => {
    // The row's values come last, so they can replace the address or the end date.
    const trainee = {
      coach_email: 'coach@example.test',
      coaching_end: '2026-01-01',
      auto_renew: false,
      ...more,
    }
    ownTrainee.know(app, trainee as Trainee)
    coachRow.know(app, coach as Coach | null)
    expect(showsTrack()).toBe(is)
  },
)

const frozen = (frozen_until: string, coaching_end: string) => ({
  frozen_until,
  freeze_blocked_until: null,
  coaching_end,
})

// Columns after the freeze: today, the expected end and the expected block. In the first row, 5 to
// 15 March leaves 10 unused days, so 14 May becomes 4 May, and 30 days from 5 March is 4 April. In
// the last, 2 unused days give 12 May, and 31 January plus 30 days is 2 March.
test.each([
  [
    'ending a freeze ten days early moves the end back by ten days',
    frozen('2026-03-15', '2026-05-14'),
    '2026-03-05',
    '2026-05-04',
    '2026-04-04',
  ],
  [
    'ending a freeze on its last day leaves the end as it is',
    frozen('2026-03-15', '2026-05-14'),
    '2026-03-15',
    '2026-05-14',
    '2026-04-14',
  ],
  [
    'the next freeze is blocked for 30 days, also across the end of February',
    frozen('2026-02-02', '2026-05-14'),
    '2026-01-31',
    '2026-05-12',
    '2026-03-02',
  ],
])('%s', (_rule, freeze, today, coaching_end, freeze_blocked_until) => {
  // Compares the whole object, because `clientUnfreeze` writes exactly these columns to the row.
  expect(endedFreeze(freeze, today)).toEqual({ frozen_until: null, freeze_blocked_until, coaching_end })
})
