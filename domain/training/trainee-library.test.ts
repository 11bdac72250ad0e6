/*
 * Checks how a name from a plan or a search is matched against a small exercise library. One
 * library of five file exercises and two additions serves both tables, so changing a name or a
 * muscle there can alter the expected ids of several rows. Cue splitting is checked apart from it.
 */
import { expect, test } from 'vitest'
import type { ExerciseFileRecord } from './exercise-library.ts'
import { cueSteps, findExercise, swapChoices, traineeLibrary } from './trainee-library.ts'

const record = (id: number, name: string, group: string, ...muscles: string[]): ExerciseFileRecord => ({
  id,
  name,
  english: '',
  muscle_groups: muscles,
  muscle_details: muscles.map((muscle, i) => ({ id: i, name: muscle, group })),
  cues: '',
  video: '',
  thumb: '',
})

const library = traineeLibrary(
  [
    record(1, 'לחיצת חזה עם מוט', 'חזה', 'חזה מרכזי', 'יד אחורית'),
    record(2, 'פרפר במכונה', 'חזה', 'חזה מרכזי'),
    record(3, 'לחיצת חזה בשיפוע', 'חזה', 'חזה עליון'),
    record(4, 'מקבילים', 'חזה', 'חזה מרכזי', 'יד אחורית'),
    record(5, 'סקוואט / Squat', 'רגליים', 'ארבע ראשי'),
  ],
  // The platform's additions. The library adds 2,000,000 to their ids.
  [
    { id: 7, name: ' פרפר במכונה', muscle_group: 'חזה' },
    { id: 8, name: 'מתח', muscle_group: null },
  ],
)

test.each([
  ['of equal names, the last one', 'פרפר במכונה ', 2_000_007],
  ['the first name that is contained in it', 'פרפר במכונה ישנה', 2],
  ['a corrected spelling', 'פרפר  במכונהה', 2],
  ['nothing that only shares words', 'סקוואט\u00a0עמוק', undefined],
  ['nothing', 'שחייה', undefined],
  ['no name', ' ', undefined],
])('an exercise of the plan finds: %s', (_rule, name, id) => expect(findExercise(name, library)?.id).toBe(id))

// Without a search, each shared muscle scores 10 and the same main group 1: exercise 4 gets 21, 2
// gets 11 and 3 gets 1. In the search for two words, `לחיצת` loses its last letter, so exercise 3
// matches both words and 1 only the first. Equal scores keep the library's order.
test.each([
  ['the same muscles first, then the same group', 'לחיצת חזה עם מוט', '', [4, 2, 3]],
  ['nothing for an unknown exercise', 'שחייה', '', []],
  ['names that contain any word of the search', 'מתח', 'squat פרפר', [2, 5, 2_000_007]],
  ['names with all words of the search before the others', 'מתח', 'לחיצת שיפוע', [3, 1]],
  ['names that contain a single typed letter', 'מתח', 'ט', [1, 5]],
])('swap suggestions are: %s', (_rule, name, search, ids) =>
  expect(swapChoices(name, search, library).map(({ exercise }) => exercise.id)).toEqual(ids),
)

// A number is removed only at the start of a line, so the 3.5 inside the second step stays.
test('cues lose their typed numbers', () =>
  expect(cueSteps('1. גב ישר\n\n 2.לנשוף 3.5 שניות\nלאט')).toEqual(['גב ישר', 'לנשוף 3.5 שניות', 'לאט']))
