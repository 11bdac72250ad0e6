import { expect, test } from 'vitest'
import { proposedParts } from './proposal.ts'

const day = (name: string, ...exercises: [string, string][]) => ({
  day: name,
  exercises: exercises.map(([name, sets]) => ({ name, sets })),
})

test('beside the plan that stands, a proposal tells what is new, changed or gone', () => {
  const standing = [
    day('A', ['סקוואט', '4x8'], ['לחיצת רגליים', '3x12']),
    day('B', ['מתח', '4x6']),
    day('C', ['ריצה', '1']),
  ]
  const active = [
    day('A', ['סקוואט', '5x5'], ['היפ טראסט', '3x10']),
    day('גב', ['מתח', '4x6']),
    day('D', ['כתפיים', '3']),
  ]
  expect(proposedParts('training_plan', { active }, standing)).toEqual([
    {
      title: 'A',
      lines: [
        { name: 'סקוואט', amount: '5x5', is: 'changed', was: '4x8' },
        { name: 'היפ טראסט', amount: '3x10', is: 'new' },
        { name: 'לחיצת רגליים', amount: '3x12', is: 'gone' },
      ],
    },
    { title: 'גב', lines: [{ name: 'מתח', amount: '4x6' }] },
    { title: 'D', is: 'new', lines: [{ name: 'כתפיים', amount: '3' }] },
    { title: 'C', is: 'gone', lines: [{ name: 'ריצה', amount: '1' }] },
  ])
})

test('a change that the line itself does not show is named', () => {
  const plan = (kg: number, more: object) => [
    {
      day: 'A',
      exercises: [{ name: 'סקוואט', sets: [{ reps_min: 8 }, { reps_min: 8, recommended_kg: kg }], ...more }],
    },
  ]
  const lines = (after: unknown, before: unknown) => proposedParts('training_plan', after, before)[0]!.lines
  const line = { name: 'סקוואט', amount: '2×8' }
  expect(lines(plan(80, { rest_time: 90 }), plan(75, { rest_time: 120 }))).toEqual([
    { ...line, is: 'changed', also: ['משקל', 'מנוחה'] },
  ])
  expect(lines(plan(75, { rest_time: 90, technique: null }), plan(75, {}))).toEqual([line])
})

test('a menu is compared with all its options, and a page that sends nonsense breaks nothing', () => {
  const menu = [
    { meal: 'ארוחת בוקר', items: [{ food: 'ביצה', quantity: '2' }], variants: [{ label: 'ב', items: [] }] },
  ]
  expect(proposedParts('nutrition_plan', menu, null)).toEqual([
    { title: 'ארוחת בוקר', lines: [{ name: 'ביצה', amount: '2' }] },
    { title: 'ארוחת בוקר · ב', lines: [] },
  ])
  for (const kind of ['training_plan', 'nutrition_plan'])
    for (const junk of [null, 7, 'x', {}, [null, 3, { exercises: 'x', items: {}, variants: 5 }]])
      expect(() => proposedParts(kind, junk, junk)).not.toThrow()
})
