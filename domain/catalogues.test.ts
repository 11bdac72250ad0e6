/*
 * Checks how records from the AI become rows for foods and exercises, and that the two lists of
 * muscle groups agree.
 */
import { expect, test } from 'vitest'
import { foodsFrom } from './nutrition/food-catalogue.ts'
import { exercisesFrom, MUSCLE_FILTER, MUSCLE_GROUPS } from './training/exercise-catalogue.ts'

// `ליבה`, `מכונה` and `ביניים` are the fallbacks, both for words that aren't recognised and for
// values that are missing or no text.
test.each([
  ['valid values', ['גב', 'כבל', 'מתקדם'], ['גב', 'כבל', 'מתקדם']],
  ['a part of a muscle group', ['גב עליון', 'כבל', 'כל הרמות'], ['גב', 'כבל', 'כל הרמות']],
  ['the upper chest', ['חזה עליון', 'סמיט', 'מתחיל'], ['חזה', 'סמיט', 'מתחיל']],
  ['unknown words', ['בטן', 'מוט', 'קשה'], ['ליבה', 'מכונה', 'ביניים']],
  ['no values', [undefined, null, 7], ['ליבה', 'מכונה', 'ביניים']],
])('an exercise from the AI is stored with values that the table allows: %s', (_case, given, stored) => {
  const [muscle_group, equipment, difficulty] = given
  const [row] = exercisesFrom([{ name: ' חתירה ', muscle_group, equipment, difficulty }])
  expect(row).toEqual({
    name: 'חתירה',
    muscle_group: stored[0],
    sub_muscle_group: '',
    equipment: stored[1],
    difficulty: stored[2],
  })
})

test('a food from the AI gets numbers and an existing category', () => {
  // `calories` arrives as text and becomes a number. `carbs` holds a word and `fat` is missing, so
  // both become 0.
  const food = { name: 'עדשים', calories: '165', protein: 9, carbs: 'הרבה', category: 'דגנים' }
  expect(foodsFrom([food])).toEqual([
    { name: 'עדשים', category: 'כללי', calories: 165, protein: 9, carbs: 0, fat: 0 },
  ])
})

test('records without a name are left out', () => {
  expect(exercisesFrom([{ muscle_group: 'גב' }, { name: ' ' }, { name: 4 }, null, 'חתירה'])).toEqual([])
})

test('both lists of muscle groups hold the same names', () => {
  // Sorts copies, because `sort` changes an array in place, and compares the names regardless of
  // their order.
  expect([...MUSCLE_FILTER].sort()).toEqual([...MUSCLE_GROUPS].sort())
})
