/*
 * Checks the search against small made-up lists that replace those of people.ts. All the searches
 * run in one test on the same lists, so a result wrongly kept from earlier typing would show. The
 * list of trainees is then replaced, and the search has to find the newcomer.
 */
import { expect, test, vi } from 'vitest'
import { findCoaches, findTrainees } from './find.ts'

/**
 * vitest moves vi.mock above the imports, so the lists its factory uses have to be hoisted as
 * well.
 */
const lists = vi.hoisted(() => ({ trainees: [] as object[], coaches: [] as object[] }))
vi.mock('./people.ts', () => ({
  traineeList: () => lists.trainees,
  coachList: () => lists.coaches,
  nameOf: ({ name }: { name: string }) => name,
}))

const trainee = (name: string | null, email: string, phone: string | null, coach_email: string | null) => ({
  name,
  email,
  phone,
  coach_email,
})
const found = (typed: string) =>
  findTrainees(typed, 100)
    .map(({ email }) => email)
    .join(' ')

test('finds people by name, address, phone or coach, whatever was typed before, in the current lists', () => {
  lists.coaches = [{ email: 'galit@x', name: 'גלית', phone: '054-555 0102' }]
  lists.trainees = [
    trainee('דנה לוי', 'dana@x', '052-555 0123', 'galit@x'),
    trainee(null, 'Ron@x', null, 'gone@x'),
    trainee('רון', 'r@x', '525550777', null),
    trainee('גל', 'gal@x', null, 'galit@x'),
  ]
  // The third trainee's phone lacks its leading 0, yet 0525550 has to find it.
  const steps: [typed: string, found: string][] = [
    ['', 'dana@x Ron@x r@x gal@x'],
    ['ר', 'Ron@x r@x'],
    ['רו', 'r@x'],
    ['', 'dana@x Ron@x r@x gal@x'],
    ['ג', 'dana@x gal@x'],
    ['גלי', 'dana@x gal@x'],
    ['גל', 'dana@x gal@x'],
    ['ללא מאמן', 'Ron@x r@x'],
    ['המאמן הוסר', 'Ron@x'],
    ['0525550', 'dana@x r@x'],
    ['052-5', 'dana@x r@x'],
    ['+972 52-555-0123', 'dana@x'],
    ['\u202a052-555-0123\u202c', 'dana@x'],
    ['052 5550123', 'dana@x'],
    ['+972 52-555-0777', 'r@x'],
    ['לוי דנה', 'dana@x'],
    ['גלית דנה', 'dana@x'],
    [' RON ', 'Ron@x'],
    ['ronn', ''],
  ]
  expect(steps.map(([typed]) => [typed, found(typed)])).toEqual(steps)
  // Needs a new array: find.ts compares lists by identity, so a push would leave the old index in
  // use.
  lists.trainees = [...lists.trainees, trainee('ronn', 'new@x', null, null)]
  expect(found('ronn')).toBe('new@x')
  expect(findTrainees('ג', 1)).toEqual([lists.trainees[0]])
  expect(findCoaches('5550')).toEqual(lists.coaches)
  expect(findCoaches('דנה')).toEqual([])
})
