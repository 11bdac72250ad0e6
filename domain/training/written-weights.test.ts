/*
 * Runs AI answers of several shapes through `readPlanAnswer` and `withWrittenWeights`, then
 * compares each set's `recommended_kg` and the description that is left.
 */
import { expect, test } from 'vitest'
import { readPlanAnswer } from './plan-answer.ts'
import { withWrittenWeights } from './written-weights.ts'

// With fewer weights than sets, warm-ups stay at 0 and the last weight repeats: 40 and "42,5" over
// three sets give 40, 42.5, 42.5.
test.each([
  [{ sets_reps: '4×8', kg: 50 }, '50 50 50 50', ''],
  [{ sets_reps: '3×8', kg: [40, '42,5'], notes: 'לאט' }, '40 42.5 42.5', 'לאט'],
  [{ sets_reps: '2 חימום + 2×8', kg: 60 }, '0 0 60 60', ''],
  [{ sets_reps: '1 חימום + 2×8', kg: [20, 60, 70] }, '20 60 70', ''],
  // As real models wrote them without a field.
  [{ sets_reps: '4×8 50 ק"ג' }, '50 50 50 50', ''],
  [{ sets_reps: '2×10', notes: '40 ק"ג' }, '40 40', ''],
  [{ sets_reps: '2×10', notes: '37.5/40 ק״ג' }, '37.5 40', ''],
  // No weights of the exercise.
  [{ sets_reps: '2×10', notes: 'להוסיף 2.5 ק"ג בכל שבוע' }, '0 0', 'להוסיף 2.5 ק"ג בכל שבוע'],
  [{ sets_reps: '2×10', kg: 'קל' }, '0 0', ''],
])('%j has the weights %s', (exercise, weights, description) => {
  // Weights are matched by position, so an exercise without any comes first to show that they
  // don't shift.
  const answer = [
    {
      day: 'A',
      exercises: [
        { name: 'מתח', sets_reps: '1×5' },
        { name: 'סקוואט', ...exercise },
      ],
    },
  ]
  const [day] = withWrittenWeights(readPlanAnswer(answer, []).days, answer)
  const read = day!.exercises[1]!
  expect(read.sets.map(({ recommended_kg }) => recommended_kg).join(' ')).toBe(weights)
  expect(read.description).toBe(description)
  expect(read).not.toHaveProperty('kg')
})
