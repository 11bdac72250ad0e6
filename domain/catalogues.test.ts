import { expect, test } from 'vitest'
import { foodsFrom } from './nutrition/food-catalogue.ts'
import { EX_MUSCLES, exercisesFrom, MUSCLE_GROUPS } from './training/exercise-catalogue.ts'

test.each([
  ['as the table has them', ['גב', 'כבל', 'מתקדם'], ['גב', 'כבל', 'מתקדם']],
  ['a part stands for its group', ['גב עליון', 'כבל', 'כל הרמות'], ['גב', 'כבל', 'כל הרמות']],
  ['the upper chest is chest', ['חזה עליון', 'סמיט', 'מתחיל'], ['חזה', 'סמיט', 'מתחיל']],
  ['words of its own', ['בטן', 'מוט', 'קשה'], ['ליבה', 'מכונה', 'ביניים']],
  ['nothing', [undefined, null, 7], ['ליבה', 'מכונה', 'ביניים']],
])('an exercise of the AI is stored in the words of the table: %s', (_case, given, stored) => {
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

test('a food of the AI has numbers, and a shelf that there is', () => {
  const food = { name: 'עדשים', calories: '165', protein: 9, carbs: 'הרבה', category: 'דגנים' }
  expect(foodsFrom([food])).toEqual([
    { name: 'עדשים', category: 'כללי', calories: 165, protein: 9, carbs: 0, fat: 0 },
  ])
})

test('what has no name is left out', () => {
  expect(exercisesFrom([{ muscle_group: 'גב' }, { name: ' ' }, { name: 4 }, null, 'חתירה'])).toEqual([])
})

test('both orders of the muscles hold the same', () => {
  expect([...EX_MUSCLES].sort()).toEqual([...MUSCLE_GROUPS].sort())
})
