/*
 * Checks the edits to a day's exercises that must keep supersets intact: removing, undoing,
 * moving, adding and cutting. `day` turns a short text into exercises with links, and `written`
 * turns the result back into such a text through `supersetGroups`, so each case reads as text
 * before and after.
 */
import { expect, test } from 'vitest'
import {
  cutLongGroups,
  mayLink,
  supersetGroups,
  withExerciseBack,
  withMoved,
  withNewExercise,
  withoutExercise,
} from './supersets.ts'

/** "A+B C" means: A is linked to B, and C has no link. */
const day = (text: string) =>
  text
    .split(' ')
    .flatMap((group) => group.split('+').map((name, i, all) => ({ name, linked_next: i < all.length - 1 })))
/**
 * A link on the last exercise doesn't show in this text, because `supersetGroups` ignores a link
 * that has no next exercise.
 */
const written = (exercises: ReturnType<typeof day>) =>
  supersetGroups(exercises)
    .map((group) => group.exercises.map((exercise) => exercise.name).join('+'))
    .join(' ')

test.each([
  ['A+B C', 1, 'A C'],
  ['A+B C', 0, 'B C'],
  ['A+B+C D', 2, 'A+B D'],
  ['A+B+C D', 1, 'A+C D'],
  ['A B+C', 0, 'B+C'],
])('removing the exercise of %s at index %i leaves %s, and can be undone', (before, index, after) => {
  const left = withoutExercise(day(before), index)
  expect(written(left)).toBe(after)
  expect(withExerciseBack(left, day(before), index)).toEqual(day(before))
})

// In the third case the swap first gives A+B+D+C, since D keeps its link. That is four, so D loses
// the link and C stands alone.
test.each([
  ['A B+C', 0, 1, 'B+A C'], // the links move with their exercises
  ['A+B+C D', 3, -1, 'A+B+D C'],
  ['A+B+C D+E', 2, 1, 'A+B+D C E'],
  ['A+B+C D+E', 3, -1, 'A+B+D C E'],
  ['A B+C D+E', 0, 1, 'B+A C D+E'],
  ['A+B', 1, 1, 'A+B'],
])(
  'in %s the exercise at %i moves by %i, and at most three stay together: %s',
  (before, index, by, after) => {
    expect(written(withMoved(day(before), index, by as 1 | -1))).toBe(after)
  },
)

test('a new exercise is never linked to the one before it', () => {
  const [a, b] = day('A+B')
  const [c] = day('C')
  // A is last here but still has its link to B, which must not pass to C.
  expect(written(withNewExercise([b!, a!], c!))).toBe('B A C')
  expect(written(withNewExercise(withoutExercise([a!, b!], 1), c!))).toBe('A C')
})

test.each([
  ['A+B C', 1, true],
  ['A+B C+D', 1, false],
  ['A+B+C D', 2, false],
  ['A B', 1, false],
])('in %s the exercise at index %i may be linked to the next: %s', (exercises, index, may) => {
  expect(mayLink(day(exercises), index)).toBe(may)
})

test('longer groups of the AI end after three exercises', () => {
  const exercises = day('A+B+C+D+E')
  cutLongGroups(exercises)
  expect(written(exercises)).toBe('A+B+C D+E')
})
