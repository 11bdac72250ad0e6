/*
 * Runs the studio's calendar as browsers in Jerusalem, New York and Auckland would, and expects
 * the same answers in each. `there` sets the process's time zone and then does the work, so these
 * cases call the calendar through it, and `afterAll` puts the old zone back. The tests go from
 * single moments to whole weeks, then to classes made from one shared template, and to the days
 * open for adding classes. Expected moments are written in UTC, which keeps them independent of
 * the zone being tried.
 */
import { afterAll, describe, expect, test } from 'vitest'
import {
  canEditDay,
  daysOfWeek,
  missingClasses,
  recurringSlotKey,
  spanOf,
  studioDay,
  studioMoment,
  studioTime,
  weekStartOf,
} from './week.ts'

// In 2026 Israel's clocks change on Friday 27 March and Sunday 25 October, New York's on 8 March and 1 November.

const here = process.env.TZ
// Assigning `undefined` would store the text "undefined" as the zone, so a variable that wasn't
// set before is deleted.
afterAll(() => {
  if (here === undefined) delete process.env.TZ
  else process.env.TZ = here
})

describe.each(['Asia/Jerusalem', 'America/New_York', 'Pacific/Auckland'])('in a browser in %s', (zone) => {
  // Sets the zone at the call, because the bodies of `describe` have run before the first test
  // starts. If they set it, the last zone would apply to all three rounds.
  const there = <T>(work: () => T): T => {
    process.env.TZ = zone
    return work()
  }

  // On 25 October, 08:00 less three hours is 05:00 UTC, which Israel's clocks show as 07:00, so
  // the winter offset applies and gives 06:00. An empty time counts as 00:00, and "7" as 07:00.
  test.each([
    ['2026-01-05', '18:30', '2026-01-05T16:30:00.000Z'],
    ['2026-07-05', '06:00', '2026-07-05T03:00:00.000Z'],
    ['2026-03-26', '23:59', '2026-03-26T21:59:00.000Z'],
    ['2026-03-27', '02:30', '2026-03-27T00:30:00.000Z'], // skipped when clocks change, so it becomes 03:30
    ['2026-03-27', '08:00', '2026-03-27T05:00:00.000Z'],
    ['2026-10-25', '00:00', '2026-10-24T21:00:00.000Z'],
    ['2026-10-25', '08:00', '2026-10-25T06:00:00.000Z'],
    ['2026-12-31', '', '2026-12-30T22:00:00.000Z'],
    ['2026-12-31', '7', '2026-12-31T05:00:00.000Z'],
  ])('%s at %s is %s', (day, time, moment) => {
    const at = there(() => studioMoment(day, time))
    expect(at.toISOString()).toBe(moment)
    expect(there(() => studioDay(at))).toBe(day)
  })

  test('a week runs from Sunday to Saturday, and may be an hour longer or shorter', () => {
    // 21:30 UTC is 00:30 on Sunday in Israel, while 20:30 UTC is still 23:30 on Saturday.
    expect(there(() => weekStartOf('2026-10-24T21:30:00Z'))).toBe('2026-10-25')
    expect(there(() => weekStartOf('2026-10-24T20:30:00Z'))).toBe('2026-10-18')
    expect(there(() => daysOfWeek('2026-10-25')).at(-1)).toBe('2026-10-31')
    // The week of 22 March loses an hour on its Friday. That of 25 October gains one, as it begins
    // before the clocks go back.
    const hours = (sunday: string) => {
      const { from, to } = there(() => spanOf(sunday))
      return (Date.parse(to) - Date.parse(from)) / 3_600_000
    }
    expect(['2026-03-15', '2026-03-22', '2026-10-18', '2026-10-25'].map(hours)).toEqual([168, 167, 168, 169])
  })

  const type = { id: 5, name: 'יוגה', default_coach_email: 'lee@example.test' }
  const row = (id: number, weekday: number, start_time: string, coach_email: string | null = null) => ({
    id,
    class_type_id: 5,
    weekday,
    start_time,
    duration_min: 90,
    coach_email,
    max_trainees: 8,
  })
  // The coach of row 1 isn't among `coaches`, so the type's default coach steps in. Row 3 has no
  // time and gets 08:00.
  const template = {
    rows: [row(1, 0, '06:00', 'left@example.test'), row(2, 5, '18:30', 'omer@example.test'), row(3, 6, '')],
    types: [type],
    coaches: ['lee@example.test', 'omer@example.test'],
  }
  const saturday = '2026-03-21T20:00Z'

  test('the template creates the same classes in every time zone, and each only once', () => {
    const made = there(() => missingClasses('2026-03-22', template, [], saturday))
    expect(made.map(({ slot_start }) => slot_start)).toEqual([
      '2026-03-22T04:00:00.000Z',
      '2026-03-27T15:30:00.000Z', // daylight saving began that night
      '2026-03-28T05:00:00.000Z',
    ])
    expect(made[0]).toEqual({
      recurring_id: 1,
      class_type_id: 5,
      coach_email: 'lee@example.test',
      max_trainees: 8,
      slot_start: '2026-03-22T04:00:00.000Z',
      slot_end: '2026-03-22T05:30:00.000Z',
      title: 'יוגה',
    })
    expect(made[1]!.coach_email).toBe('omer@example.test')
    const [withoutCoach] = there(() =>
      missingClasses('2026-03-22', { ...template, coaches: [] }, [], saturday),
    )
    expect(withoutCoach!.coach_email).toBeNull()
    expect(there(() => missingClasses('2026-03-22', template, made, saturday))).toEqual([])
    // A class moved to another time of the same day still counts as that day's. One without a template row doesn't.
    const others = [
      { recurring_id: 1, slot_start: '2026-03-22T20:00:00Z' },
      { recurring_id: null, slot_start: '2026-03-27T15:30:00Z' },
    ]
    const left = there(() => missingClasses('2026-03-22', template, others, saturday))
    expect(left.map(recurringSlotKey)).toEqual(['2|2026-03-27', '3|2026-03-28'])
  })

  test.each([
    ['2026-03-21T12:00Z', ['1|2026-03-22', '2|2026-03-27', '3|2026-03-28']],
    ['2026-03-22T03:59Z', ['1|2026-03-22', '2|2026-03-27', '3|2026-03-28']],
    ['2026-03-22T04:00Z', ['2|2026-03-27', '3|2026-03-28']], // its class of 06:00 begins
    ['2026-03-27T15:29Z', ['2|2026-03-27', '3|2026-03-28']], // 18:29 in summer time, which began that night
    ['2026-03-27T15:31Z', ['3|2026-03-28']],
    ['2026-03-28T21:01Z', []],
  ])('opened at %s, the template creates no class that has begun', (now, keys) => {
    expect(there(() => missingClasses('2026-03-22', template, [], now)).map(recurringSlotKey)).toEqual(keys)
  })

  // 23 December 2026 is a Wednesday.
  test.each([
    [
      '2026-12-23T21:59:00Z',
      { '2026-12-22': false, '2026-12-23': true, '2026-12-26': true, '2026-12-27': false },
    ],
    [
      '2026-12-23T22:01:00Z',
      { '2026-12-23': false, '2026-12-24': true, '2026-12-27': true, '2027-01-04': true },
    ],
    ['2026-12-26T22:01:00Z', { '2026-12-26': false, '2026-12-27': true, '2027-01-03': false }],
  ])('at %s classes can be added only on open days', (now, days) => {
    // 21:59 UTC is 23:59 on Wednesday, when later weeks are closed. Two minutes later it is
    // Thursday, and they open.
    const answers = there(() => Object.keys(days).map((day) => [day, canEditDay(day, now)]))
    expect(Object.fromEntries(answers)).toEqual(days)
  })
})

test("times are shown in Israel's time zone", () => {
  expect(studioTime('2026-07-05T03:00:00+00:00')).toBe('06:00')
  expect(studioTime('2026-12-05T22:05:00Z')).toBe('00:05')
})
