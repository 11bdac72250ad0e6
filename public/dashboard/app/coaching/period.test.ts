import { expect, test, vi } from 'vitest'
import { app, type Coach, ownTrainee, type Trainee } from '../../state.ts'
import { coachRow, hasCoach } from './coach.ts'
import { contentIsLocked, daysInAll, daysLeft, renewsByItself } from './period.ts'
import { lifted } from './unfreeze.ts'

vi.mock('../../../backend.ts', () => ({ sb: {} }))
vi.stubGlobal('requestAnimationFrame', () => 1)
vi.mock('../../../settings.ts', () => ({ settings: { adminEmail: 'owner@example.test' } }))

test.each([
  ['2026-12-25', '2026-12-25T01:00:00Z', 0, 'the last date counts as ended'],
  ['2026-12-25', '2026-12-24T23:59:59Z', 1, 'until its universal midnight'],
  ['2027-01-01', '2026-12-25T10:00:00Z', 7, 'noon in Israel, seven calendar days ahead'],
  ['2026-12-20', '2026-12-25T10:00:00Z', -5, 'over'],
])('%s at %s has %i days left: %s', (coaching_end, now, days) => {
  expect(daysLeft({ coaching_end }, Date.parse(now)) + 0).toBe(days)
})

test('a period that ends where it began has one day', () => {
  expect(daysInAll({ coaching_start: '2026-03-01', coaching_end: '2026-03-01' })).toBe(1)
})

test.each<[string, Partial<Trainee>, { role: string } | null | undefined, boolean]>([
  ['by hand', { auto_renew: false }, { role: 'senior' }, false],
  ['by itself', {}, { role: 'regular' }, true],
  ['by itself, as far as is known', {}, undefined, true],
  ['by hand, without the months of a plan', { plan_type: null }, { role: 'senior' }, false],
  ['no more, once the coach is removed', {}, null, false],
  ['not before the coach is approved', {}, { role: 'pending' }, false],
])('a period is renewed %s', (_how, more, coach, renews) => {
  const trainee = { coach_email: 'coach@example.test', plan_type: 'ליווי חודשי', auto_renew: true }
  expect(renewsByItself({ ...trainee, frozen_until: null, ...more }, coach)).toBe(renews)
})

test.each<[string, Partial<Trainee>, object | null, boolean, boolean]>([
  ['a coach', {}, { role: 'senior' }, true, true],
  ['a coach who was removed', {}, null, false, true],
  ['nobody', { coach_email: null }, null, false, true],
  ['the owner, who needs no row of his own', { coach_email: 'owner@example.test' }, null, true, true],
  ['a studio, by a punch card alone', { client_type: 'studio' }, { role: 'studio_owner' }, true, false],
])('after the last day of a trainee of %s', (_whom, more, coach, isCoached, isLocked) => {
  const trainee = {
    coach_email: 'coach@example.test',
    coaching_end: '2026-01-01',
    auto_renew: false,
    ...more,
  }
  ownTrainee.know(app, trainee as Trainee)
  coachRow.know(app, coach as Coach | null)
  expect([hasCoach(), contentIsLocked()]).toEqual([isCoached, isLocked])
})

const frozen = (frozen_until: string, coaching_end: string) => ({
  frozen_until,
  freeze_blocked_until: null,
  coaching_end,
})

test.each([
  [
    'ten unused days are taken back',
    frozen('2026-03-15', '2026-05-14'),
    '2026-03-05',
    '2026-05-04',
    '2026-04-04',
  ],
  [
    'on its last day none is left',
    frozen('2026-03-15', '2026-05-14'),
    '2026-03-15',
    '2026-05-14',
    '2026-04-14',
  ],
  [
    'blocked across the end of February',
    frozen('2026-02-02', '2026-05-14'),
    '2026-01-31',
    '2026-05-12',
    '2026-03-02',
  ],
])('%s', (_rule, freeze, today, coaching_end, freeze_blocked_until) => {
  expect(lifted(freeze, today)).toEqual({ frozen_until: null, freeze_blocked_until, coaching_end })
})
