/*
 * Types a sequence of texts into findTrainees and compares the count and the first two addresses.
 * The mocked lists are arrays the test replaces, and each step starts from the searches that the
 * steps before it left behind, so their order matters.
 */
import { expect, test, vi } from 'vitest'
import { findTrainees } from './find.ts'

const lists = vi.hoisted(() => ({ trainees: [] as object[], coaches: [] as object[] }))
vi.mock('../people.ts', () => ({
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
const found = (typed: string) => {
  const { count, first } = findTrainees(typed, 2)
  return `${count}: ${first.map(({ email }) => email).join(' ')}`
}

test('anybody is found by name, address, phone or coach, whatever was typed before, and in the lists as they are now', () => {
  lists.coaches = [{ email: 'galit@x', name: 'גלית' }]
  lists.trainees = [
    trainee('דנה לוי', 'dana@x', '052-555 0123', 'galit@x'),
    trainee(null, 'Ron@x', null, 'gone@x'),
    trainee('רון', 'r@x', '', null),
    trainee('גל', 'gal@x', null, 'galit@x'),
  ]
  // After 'גלי', the shorter 'גל' drops back to what 'ג' found. 'ronn' looks only among those
  // found by 'ron', which leaves nobody.
  const steps: [typed: string, found: string][] = [
    ['', '4: dana@x Ron@x'],
    ['ר', '1: r@x'],
    ['רו', '1: r@x'],
    ['', '4: dana@x Ron@x'],
    ['ג', '2: dana@x gal@x'],
    ['גלי', '2: dana@x gal@x'],
    ['גל', '2: dana@x gal@x'],
    ['ללא מאמן', '2: Ron@x r@x'],
    ['0525550', '1: dana@x'],
    ['052-5', '1: dana@x'],
    [' RON ', '1: Ron@x'],
    ['ronn', '0: '],
  ]
  expect(steps.map(([typed]) => [typed, found(typed)])).toEqual(steps)
  // Needs a new array: the index starts again only for another list object, and 'ronn' is already
  // remembered as finding nobody.
  lists.trainees = [...lists.trainees, trainee('ronn', 'new@x', null, null)]
  expect(found('ronn')).toBe('1: new@x')
})
