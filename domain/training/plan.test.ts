/*
 * Reads stored plans in both formats, opens older records for the editor, moves blocks into and
 * out of the archive, pastes days and formats times, and compares the results with literal values.
 * The tests share no data. Where an archive date matters, the test passes its own clock.
 */
import { expect, test } from 'vitest'
import { archived, restored } from './archive.ts'
import { pastedPlan } from './copies.ts'
import { newDay, newExercise, openDays, readPlan } from './plan.ts'
import { estimatedMinutes, restText } from './times.ts'

test('both stored formats give the same plan, and a missing row gives an empty one', () => {
  const days = [{ day: 'א' }]
  const archive = [{ label: 'בלוק 1', days, archived_at: '2026-01-01T10:00:00Z' }]
  expect(readPlan(days)).toEqual({ active: days, archive: [] })
  expect(readPlan({ active: days, archive })).toEqual({ active: days, archive })
  expect(readPlan({ archive })).toEqual({ active: [], archive })
  expect(readPlan(null)).toEqual({ active: [], archive: [] })
})

test('opening a plan converts older keys and keeps unknown ones', () => {
  // The exercises take different paths to their sets: missing sets and an empty text fall back to
  // `sets_reps`, while an empty list stays empty despite its 3x10.
  const stored = [
    {
      day: 'יום א׳',
      name: 'יום חזה',
      exercises: [
        { name: 'לחיצת חזה', sets_reps: '2x8', notes: 'שכמות לאחור', tempo: '3-1-1' },
        { name: 'פרפר', sets: '', sets_reps: '3x10', description: 'לאט', notes: 'ישן' },
        { name: 'שכיבות סמיכה', sets: [], sets_reps: '3x10', rest_time: 45 },
      ],
    },
  ]
  const [day] = openDays(stored)
  expect(day).toMatchObject({ day: 'יום חזה', muscles: [] })
  // A title left in `name` would win over `day` in `dayTitle`, and so hide a later change of the
  // title.
  expect(day).not.toHaveProperty('name')
  const [press, fly, pushUps] = day!.exercises
  // With no tip stored, `notes` becomes the description, and the missing rest time becomes
  // `REST_TIME`.
  expect(press).toMatchObject({
    description: 'שכמות לאחור',
    rest_time: 90,
    tempo: '3-1-1',
    linked_next: false,
  })
  expect(press!.sets).toHaveLength(2)
  expect(fly).toMatchObject({ description: 'לאט', sets: { length: 3 } })
  expect(pushUps).toMatchObject({ sets: [], rest_time: 45 })
})

test('restoring a block archives the active days', () => {
  const now = new Date('2026-03-01T08:00:00Z')
  const first = { ...newDay(), day: 'ראשון', exercises: [newExercise()] }
  const second = { ...newDay(), day: 'שני' }

  // A label of spaces counts as none, so the block gets a number.
  const empty = archived({ active: [first], archive: [] }, '  ', now)
  expect(empty.active).toEqual([])
  expect(empty.archive).toEqual([{ label: 'בלוק 1', days: [first], archived_at: now.toISOString() }])

  expect(restored(empty, 0, now)).toEqual({ active: [first], archive: [] })
  // The active days change places with the block, or they would be lost.
  const swapped = restored({ ...empty, active: [second] }, 0, now)
  expect(swapped.active).toEqual([first])
  expect(swapped.archive.map((block) => [block.label, block.days])).toEqual([['בלוק 2 (אוטומטי)', [second]]])
})

test('a pasted day is marked as a copy only if its title is taken', () => {
  const plan = ['א', 'ב'].map((day) => ({ ...newDay(), day }))
  const copied = ['ב', 'ג'].map((day) => ({ ...newDay(), day }))
  expect(pastedPlan(plan, copied).map((day) => day.day)).toEqual(['א', 'ב', 'ב (עותק)', 'ג'])
  expect(pastedPlan([], copied)).toEqual(copied)
})

test('rest times are shown in words, and estimates outside 5 to 300 minutes are dropped', () => {
  expect([45, 75, 90, 120].map(restText)).toEqual(['45 שנ׳', '1:15 דק׳', '1:30 דק׳', '2 דק׳'])
  // 300 is still within the limits, and 92.6 is rounded.
  expect([4, 92.6, 300, 302, null].map(estimatedMinutes)).toEqual([undefined, 93, 300, undefined, undefined])
})
