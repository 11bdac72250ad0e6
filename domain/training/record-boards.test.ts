/*
 * Checks which exercises the boards list and how people rank on them. The first two tests feed the
 * real library file through the row converters into `boardGroups`, so editing that JSON can fail
 * them. The ranking and the platform's board use small rows made here, whose order and estimates
 * are chosen to force ties.
 */
import { expect, test } from 'vitest'
import exerciseFile from '../../public/data/strength_exercises.json' with { type: 'json' }
import { COACH_EXERCISES, namesBy, recordExerciseName, TRAINEE_EXERCISES } from './exercise-identity.ts'
import { type ExerciseFileRecord, fromFile } from './exercise-library.ts'
import { exerciseRow } from './exercise-rows.ts'
import {
  bestIn,
  boardGroups,
  exerciseBoard,
  firstGroups,
  type HeldSet,
  libraryBoard,
  platformExerciseName,
} from './record-boards.ts'

const file = exerciseFile as ExerciseFileRecord[]

test("the library adds no second quadriceps group to the trainees' board, and logs add unknown names", () => {
  const first = firstGroups(TRAINEE_EXERCISES)
  const library = file.map(exerciseRow)
  // Spreading the maps into arrays makes the order of the groups count, which `toEqual` ignores in
  // maps.
  expect([...boardGroups(TRAINEE_EXERCISES, library, [])]).toEqual([...first])

  const groups = boardGroups(TRAINEE_EXERCISES, library, ['bench press', 'Cable fly', 'סקוואט סומו עם קטלבל'])
  expect([...groups.keys()]).toEqual([...first.keys(), 'אחר'])
  // The muscle group is looked up by the name as logged: `bench press` gets its Hebrew name but
  // still lands under "other".
  expect(groups.get('אחר')).toEqual(expect.arrayContaining(['לחיצת חזה בשכיבה עם מוט', 'Cable fly']))
})

test("the coach's board lists the library's exercises under their main group", () => {
  const known = new Set([...firstGroups(COACH_EXERCISES).values()].flat())
  const library = file.map(fromFile).map(({ name, muscle_group }) => ({
    name,
    muscle_group,
    compound: known.has(recordExerciseName(name, COACH_EXERCISES)),
  }))
  const groups = boardGroups(COACH_EXERCISES, library, [])
  expect(groups.size).toBe(8)
  expect(groups.get('רגליים')).toContain('סקוואט חופשי')
  expect(groups.get('רגליים')).not.toContain('לאנץ בולגרי')
})

/**
 * `day` must be a single digit, because ties are settled by comparing the dates as text.
 */
const held = (
  holder: number,
  exercise: string,
  weight: string,
  reps: string,
  orm: number,
  day = 1,
): HeldSet => ({
  holder,
  exercise,
  weight,
  reps,
  orm,
  log_date: `2026-12-0${day}`,
  name: `${holder}`,
  coach: null,
  is_me: false,
})

test('a board shows three people, each with their best set under any name of the exercise', () => {
  const bench = 'לחיצת חזה בשכיבה עם מוט'
  const nameOf = namesBy(TRAINEE_EXERCISES)
  // Persons 1 and 2 tie at 116.7 with 100 kg, so the later date puts 2 ahead. Person 1's 87.5 kg
  // loses to their own 100 kg, person 3 comes fourth and is cut, and 5 did another exercise.
  const rows = [
    held(1, 'bench press', '87.5', '10', 116.7),
    held(1, bench, '100', '5', 116.7),
    held(2, 'לחיצת חזה', '100', '5', 116.7, 2),
    held(3, 'Bench-Press', '90', '5', 105),
    held(4, bench, '120', '1', 124),
    held(5, 'סקוואט', '200', '5', 233.3),
  ]
  expect(exerciseBoard(rows, bench, nameOf)).toEqual([rows[4], rows[2], rows[1]])
  expect(bestIn(rows.slice(0, 2), bench, nameOf)).toEqual(rows[1])
  expect(exerciseBoard(rows, 'מקבילים', nameOf)).toEqual([])
})

// Endings are removed one after another: once the last word is gone from the fifth name, the word
// before it is the ending. "Smith" changes only as a whole word, so the last name stays.
test.each([
  ['לחיצת חזה מכונה', 'לחיצת חזה'],
  ['סקוואט סמיט ', 'סקוואט סמית'],
  ['Smith squat', 'סמית squat'],
  ['מכונה לחיצת כתף', 'לחיצת כתף'],
  ['פרפר  מישן מכונה', 'פרפר'],
  ['סמיטס', 'סמיטס'],
])("the platform's board counts %s as %s", (logged, name) => expect(platformExerciseName(logged)).toBe(name))

test('the platform’s board uses the library’s groups, and lists unknown logged names under "other"', () => {
  const lift = (name: string, muscle_group: string | null, compound = false) => ({
    name,
    muscle_group,
    compound,
  })
  const library = [
    lift('כפיפות בטן', 'בטן'),
    lift('לחיצה', 'חזה', true),
    lift('מתח', null),
    lift('פרפר', 'חזה'),
  ]
  // Names must match exactly here: the logged machine variant isn't merged with the library's
  // press. The abdominal exercise is neither compound nor logged, so its group doesn't appear at
  // all.
  const groups = libraryBoard(library, ['מתח', 'פרפר', 'תרגיל שלי', 'לחיצה מכונה'])
  expect([...groups]).toEqual([
    ['חזה', ['לחיצה', 'פרפר']],
    ['אחר', ['מתח', 'תרגיל שלי', 'לחיצה מכונה']],
  ])
})
