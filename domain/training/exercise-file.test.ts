/** The exercise file that ships with the site: its counts and forms, and that names find what they mean. */
import { expect, test } from 'vitest'
import file from '../../public/data/strength_exercises.json'
import { baseLibrary, type ExerciseFileRecord } from './exercise-library.ts'
import { findLibraryMatch } from './exercise-match.ts'

const records: ExerciseFileRecord[] = file
const library = baseLibrary(records, [])

/** Sub-muscles by id, under their main group. */
const MUSCLES: Record<string, Record<number, string>> = {
  רגליים: { 1: 'המסטרינג', 2: 'ארבע ראשי', 3: 'תאומים', 4: 'ישבן', 21: 'מקרבים', 22: 'מרחיקים' },
  חזה: { 5: 'חזה מרכזי', 6: 'חזה עליון', 7: 'חזה תחתון' },
  גב: { 8: 'רחב גבי', 9: 'טרפזים', 10: 'גב תחתון' },
  כתפיים: { 11: 'כתף קדמית', 12: 'כתף צידית', 13: 'כתף אחורית' },
  ידיים: { 14: 'יד קדמית', 15: 'יד אחורית', 16: 'אמות' },
  בטן: { 17: 'שרירי הבטן' },
  'פול באדי': { 23: 'פול באדי' },
  צוואר: { 24: 'צוואר' },
}

const counted = (values: string[]) => {
  const counts: Record<string, number> = {}
  for (const value of values) counts[value] = (counts[value] ?? 0) + 1
  return counts
}

test('the file holds its 347 exercises, group by group', () => {
  expect(records).toHaveLength(347)
  expect(counted(library.map((entry) => entry.muscle_group))).toEqual({
    רגליים: 86,
    גב: 58,
    ידיים: 57,
    חזה: 51,
    בטן: 39,
    כתפיים: 35,
    'פול באדי': 17,
    צוואר: 4,
  })
  expect(counted(records.map((record) => `${record.muscle_groups.length}`))).toEqual({ 1: 300, 2: 47 })
  const shared = Object.values(counted(records.map((record) => record.english))).filter((count) => count > 1)
  expect(shared).toEqual([2, 2, 2])
})

test('ids and names are unique, and ids stay in their ranges', () => {
  expect(new Set(records.map((record) => record.id)).size).toBe(347)
  expect(new Set(records.map((record) => record.name)).size).toBe(347)
  const ranges = [
    [13, 167],
    [1178, 1362],
    [3046, 3054],
    [4528, 4530],
  ] as const
  expect(records.filter(({ id }) => !ranges.some(([from, to]) => id >= from && id <= to))).toEqual([])
})

test('every record has the one form that all readers rely on', () => {
  for (const record of records) {
    expect(Object.keys(record), record.name).toEqual([
      'id',
      'name',
      'english',
      'muscle_groups',
      'muscle_details',
      'cues',
      'video',
      'thumb',
    ])
    for (const name of [record.name, record.english]) expect(name).toMatch(/^\S.{0,43}\S$/)
    const details = record.muscle_details
    for (const { id, name, group } of details) expect(MUSCLES[group]?.[id], record.name).toBe(name)
    expect(details).toEqual(details.toSorted((a, b) => a.id - b.id))
    expect(record.muscle_groups).toEqual(details.map((muscle) => muscle.name).toSorted())
    expect([record.video, record.thumb]).toEqual(['', ''])
  }
})

test('cues are numbered steps, each written for its own exercise', () => {
  const steps = records.flatMap((record) => {
    const lines = record.cues.split('\n')
    expect(lines.length, record.name).toBeGreaterThan(2)
    return lines.map((line, i) => {
      expect(line).toMatch(new RegExp(`^${i + 1}\\. \\S.*\\S$`))
      return line.replace(/^\d+\. /, '')
    })
  })
  expect(Object.entries(counted(steps)).filter(([, count]) => count > 1)).toEqual([])
})

// The first name that contains the wording, or is contained in it, wins. So the best known exercise of a
// kind stands first, and a name within another name would catch what was meant for the longer one.
test('no name is part of another', () => {
  const names = records.map((record) => record.name.toLowerCase())
  expect(names.filter((name) => names.some((other) => other !== name && other.includes(name)))).toEqual([])
})

test.each([
  ['סקוואט', 'Barbell Back Squat'],
  ['דדליפט', 'Barbell Deadlift'],
  ['לחיצת חזה במוט', 'Barbell Bench Press'],
  ['מתח', 'Wide-Grip Pull-Up'],
  ['פולי עליון', 'Wide-Grip Lat Pulldown'],
  ['פולי תחתון', 'Seated Cable Row'],
  ['הרחקת כתפיים לצדדים', 'Dumbbell Lateral Raise'],
  ['לג אקסטנשן', 'Leg Extension'],
  ['פלאנק', 'Plank'],
])('a coach who writes %s means the %s', (written, english) => {
  const found = findLibraryMatch(written, library)
  expect(records.find((record) => record.id === found?.id)?.english).toBe(english)
})
