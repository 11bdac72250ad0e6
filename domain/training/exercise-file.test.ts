/**
 * Checks the exercise file that ships with the site: its format, and that common names find their exercise.
 */
import { expect, test } from 'vitest'
import file from '../../public/data/strength_exercises.json'
import { COACH_EXERCISES, recordExerciseName, recordGroup, TRAINEE_EXERCISES } from './exercise-identity.ts'
import { baseLibrary, type ExerciseFileRecord, fromOwner, type LibraryExercise } from './exercise-library.ts'
import { findLibraryMatch, findSameExercise, OTHER_NAMES } from './exercise-match.ts'
import { enrichPlanForSave, resolveExerciseMedia } from './exercise-media.ts'
import { newDay, newExercise } from './plan.ts'

/**
 * The annotation lets the type checker compare the JSON with the type. The tests below check what
 * a type can't express, such as unique ids, numbered steps and matching paths.
 */
const records: ExerciseFileRecord[] = file
/**
 * The matching tests search this library, then look up the found id in `records` to compare the
 * English name. This needs both to use the same ids.
 */
const library = baseLibrary(records, [])

/** Muscles by id, under their main group. */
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

/**
 * Counts how often each text occurs: "a", "b", "a" gives 2 for "a" and 1 for "b". A text that
 * hasn't occurred yet starts from 0.
 */
const counted = (values: string[]) => {
  const counts: Record<string, number> = {}
  for (const value of values) counts[value] = (counts[value] ?? 0) + 1
  return counts
}

test('ids and names are unique, and ids are below those of the owner’s exercises', () => {
  const ids = records.map((record) => record.id)
  expect(new Set(ids).size).toBe(records.length)
  expect(new Set(records.map((record) => record.name)).size).toBe(records.length)
  // The bound is the id that `fromOwner` makes of 0, so it follows that function instead of
  // repeating its number here. If the file's ids reached it, one id could stand for two exercises.
  expect(Math.max(...ids)).toBeLessThan(fromOwner({ id: 0, name: '' }).id)
})

test('every record has the format that all readers rely on', () => {
  for (const record of records) {
    // Comparing the keys as a list also fixes their order, so a record with an additional, missing
    // or moved field fails. The second argument of `expect` shows the record's name in the
    // failure.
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
    // Allows 2 to 45 characters on one line, with no space at either end.
    for (const name of [record.name, record.english]) expect(name).toMatch(/^\S.{0,43}\S$/)
    const details = record.muscle_details
    // Id, name and group must agree: 5 is right only as "חזה מרכזי" under "חזה". An unknown group
    // gives undefined, which equals no name and so fails too.
    for (const { id, name, group } of details) expect(MUSCLES[group]?.[id], record.name).toBe(name)
    // `toSorted` returns a copy. Sorting in place would compare the list with itself, and the test
    // would pass in any order.
    expect(details).toEqual(details.toSorted((a, b) => a.id - b.id))
    // Despite its name, the field holds the names of the muscles, not those of their main groups.
    // They are sorted as text, not by id: of muscles 1 and 2, "ארבע ראשי" comes before "המסטרינג".
    expect(record.muscle_groups).toEqual(details.map((muscle) => muscle.name).toSorted())
    const { id, video, thumb } = record
    // Both paths follow from the id: record 65 with a video needs `videos/65.mp4` and
    // `thumbs/65.jpg`. Without a video, the thumbnail must be an empty text, so that no picture
    // stands for a missing video.
    expect(video ? [video, thumb] : thumb).toEqual(video ? [`videos/${id}.mp4`, `thumbs/${id}.jpg`] : '')
  }
})

test('cues are numbered steps, each written for its own exercise', () => {
  const steps = records.flatMap((record) => {
    const lines = record.cues.split('\n')
    // At least three steps.
    expect(lines.length, record.name).toBeGreaterThan(2)
    return lines.map((line, i) => {
      expect(line).toMatch(new RegExp(`^${i + 1}\\. \\S.*\\S$`))
      // Without its number, a step also counts as repeated if it is the second of one exercise and
      // the fourth of another.
      return line.replace(/^\d+\. /, '')
    })
  })
  // On failure, the difference lists the repeated steps with their counts, which a comparison of
  // sizes wouldn't show.
  expect(Object.entries(counted(steps)).filter(([, count]) => count > 1)).toEqual([])
})

// A search returns the first name that contains the typed text or is contained in it. So the best-known exercise of a
// kind must come first. And a name that is part of a longer one would be found in its place.
test('no name is part of another, except five that the records use', () => {
  const names = records.map((record) => record.name.toLowerCase())
  // The filter keeps the order of the file, so moving one of these five records past another fails
  // as well. A new record whose name contains an existing one adds the shorter name to this list.
  expect(names.filter((name) => names.some((other) => other !== name && other.includes(name)))).toEqual([
    'דדליפט רומני',
    'ספליט סקוואט',
    'גוד מורנינג',
    'מקבילים',
    'דיפס (מקבילים)',
  ])
})

test('trainees’ records use names of the file', () => {
  const names = new Set(records.map((record) => record.name))
  // The exercises are the keys within each group. Renaming one in the file without renaming it
  // there makes it appear in the list below.
  const lifts = Object.values(TRAINEE_EXERCISES).flatMap((group) => Object.keys(group))
  expect(lifts.filter((name) => !names.has(name))).toEqual([])
})

// Where the records dictate the file's name, the common gym term finds the most similar exercise.
test.each([
  ['סקוואט', 'Barbell Back Squat'],
  ['סקוואט חופשי', 'Pause Squat'],
  ['סקוואט חופשי עם מוט', 'Barbell Back Squat'],
  ['לאנג׳', 'Dumbbell Walking Lunge'],
  ['לאנג׳ הליכה', 'Bodyweight Walking Lunge'],
  ['לאנץ', 'Dumbbell Reverse Lunge'],
  ['לחיצת רגליים', 'Leg Press'],
  ['לג פרס', 'High-Foot Leg Press'],
  ['לג אקסטנשן', 'Leg Extension'],
  ['דדליפט', 'Barbell Deadlift'],
  ['דדליפט רומני עם מוט', 'Barbell Romanian Deadlift'],
  ['דדליפט רומני עם משקולות', 'Dumbbell Romanian Deadlift'],
  ['RDL', 'Dumbbell Romanian Deadlift'],
  ['היפ תראסט עם מוט', 'Barbell Hip Thrust'],
  ['הרמת עקבים', 'Standing Calf Raise'],
  ['לחיצת חזה', 'Barbell Bench Press'],
  ['לחיצת חזה במוט', 'Wide-Grip Bench Press'],
  ['בנץ׳ פרס', 'Wide-Grip Bench Press'],
  ['לחיצת חזה במשקולות', 'Neutral-Grip Dumbbell Press'],
  ['פרפר חזה במכונה', 'Pec Deck'],
  ['פרפר במכונה', 'Pec Deck'],
  ['פק דק', 'Pec Deck'],
  ['פוש אפ', 'Push-Up'],
  ['דיפס', 'Parallel Bar Dips'],
  ['מתח', 'Wide-Grip Pull-Up'],
  ['פול אפ', 'Wide-Grip Pull-Up'],
  ['מתח באחיזה הפוכה', 'Band-Assisted Chin-Up'],
  ['פולי עליון', 'Wide-Grip Lat Pulldown'],
  ['לאט פולדאון', 'Neutral-Grip Lat Pulldown'],
  ['פולי תחתון', 'Wide-Grip Seated Cable Row'],
  ['חתירה בכבל', 'Wide-Grip Seated Cable Row'],
  ['חתירה במוט', 'Bent-Over Barbell Row'],
  ['שרגס', 'Barbell Shrug'],
  ['הרחקת כתפיים לצדדים', 'Dumbbell Lateral Raise'],
  ['לחיצת כתפיים במוט', 'Push Press'],
  ['ארנולד פרס', 'Arnold Press'],
  ['מיליטרי פרס', 'Kettlebell Press'],
  ['כפיפת מרפקים במוט', 'Drag Curl'],
  ['יד קדמית במוט', 'Barbell Curl'],
  ['האמר קרל', 'Hammer Curl'],
  ['פשיטת מרפקים בכבל', 'V-Bar Triceps Pushdown'],
  ['סקאל קראשר', 'EZ-Bar Skull Crusher'],
  ['פלאנק', 'Plank'],
  ['קראנץ׳', 'Crunch'],
])('a coach who writes %s finds the %s', (written, english) => {
  const found = findLibraryMatch(written, library)
  // If nothing was found, `found?.id` is undefined and no record has it, so the comparison fails
  // with undefined instead of throwing an error.
  expect(records.find((record) => record.id === found?.id)?.english).toBe(english)
})

// This match is stricter than the search above, because it decides which video and muscles an
// exercise gets. The two may differ for the same words: "סקוואט חופשי" finds the Pause Squat
// there, but must be the Barbell Back Squat here.
test.each([
  ['לחיצת חזה עם מוט', 'Barbell Bench Press'],
  ['לחיצת חזה במוט', 'Barbell Bench Press'],
  ['היפ טראסט מוט', 'Barbell Hip Thrust'],
  ['חתירה בפולי תחתון', 'Seated Cable Row'],
  ['חתירה במוט חופשי', 'Bent-Over Barbell Row'],
  ['כפיפת מרפקים במשקולות', 'Dumbbell Curl'],
  ['יד קדמית במשקולות', 'Dumbbell Curl'],
  ['יד אחורית עם חבל', 'Rope Triceps Pushdown'],
  ['חתירה במשקולת', 'One-Arm Dumbbell Row'],
  ['לחיצת כתפיים משקולות', 'Seated Dumbbell Shoulder Press'],
  ['כתפיים במכונה', 'Machine Shoulder Press'],
  ['סקוואט חופשי', 'Barbell Back Squat'],
  ['Bench Press', 'Barbell Bench Press'],
  ['בנץ פרס', 'Barbell Bench Press'],
  ['הרחקה לצדדים', 'Dumbbell Lateral Raise'],
  ['סקוואט', 'Barbell Back Squat'],
  ['מתח', 'Wide-Grip Pull-Up'],
  ['תאומים', 'Standing Calf Raise'],
  ['קפיצה בחבל', 'Jump Rope'],
  ['לחיצת כתפיים עם מוט', 'Standing Barbell Overhead Press'],
  ['לחיצת כתפיים עם מוט בישיבה', 'Seated Barbell Shoulder Press'],
  ['מקבילים ספסל', 'Bench Dips'],
  ['הרמות ברכיים במקבילים', "Captain's Chair Knee Raise"],
  ['הרמת רגליים על מקבילים', undefined],
  ['חתירה T', 'T-Bar Row'],
  ['חתירה V', 'Seated Cable Row'],
  ['פולי עליון עם מוט', 'Wide-Grip Lat Pulldown'],
  ['פולי עליון V', 'Close-Grip Lat Pulldown'],
  ['דדליפט רומני משקולות', 'Dumbbell Romanian Deadlift'],
  ['ספליט סקוואט במשקל גוף', 'Dumbbell Split Squat'],
  ['מקבילים ספסל עם משקל', 'Bench Dips'],
  ['מקבילים במשקל גוף', 'Parallel Bar Dips'],
  ['מקבילים במשקל גוף עד כשל', 'Parallel Bar Dips'],
  ['מקבילים על כיסא עד כשל', 'Bench Dips'],
  ['מקבילים בין כיסאות', 'Bench Dips'],
  ['דדליפט רומני חד רגלי עם משקולת', 'Single-Leg Romanian Deadlift'],
  ['דדליפט רומני רגל אחת עם משקולות', 'Single-Leg Romanian Deadlift'],
  ['לחיצת כתפיים ארנולד בישיבה', 'Arnold Press'],
  ['יד קדמית במוט W', 'EZ-Bar Curl'],
  ['כפיפת מרפקים במוט', 'Barbell Curl'],
  ['מתח במשקל גוף', 'Wide-Grip Pull-Up'],
  ['שכיבת סמיכה', 'Push-Up'],
  ['לחיצת כתפים', 'Seated Dumbbell Shoulder Press'],
  ['לחיצת כתף', 'Seated Dumbbell Shoulder Press'],
  // These name no exercise, although exercises have them in their names.
  ...['הליכה', 'אופניים', 'חבל', 'קפיצות', 'מוט', 'משקולות יד', 'עמידה', 'עם', '?'].map((name) => [
    name,
    undefined,
  ]),
])('%s has the video and muscles of the %s', (written, english) => {
  const found = findSameExercise(written, library)
  // Here undefined is also a valid expectation: the name must lead to no exercise at all.
  expect(records.find((record) => record.id === found?.id)?.english).toBe(english)
})

test.each([
  ['an addition', (name: string) => `${name} איטי`],
  ['a mark before it', (name: string) => `A1 ${name}`],
  ['fewer small words', (name: string) => name.replace(/ (?:עם|על) /g, ' ')],
  ['its words joined otherwise', (name: string) => name.replace(/ עם (?=[א-ת])/g, ' ב')],
])('a name of the file with %s finds no other exercise', (_, written) => {
  // Drops the part in brackets before changing the name, so "דיפס (מקבילים) עם משקל" is tried as
  // "דיפס עם משקל". A name that the change doesn't affect is tried as it is.
  const names = records.map(({ id, name }) => ({ id, name: written(name.replace(/ ?\(.*\)/, '')) }))
  // Finding nothing is acceptable for a changed name. What counts as wrong is the id of another
  // exercise, since the trainee would then see a video of a different movement.
  const found = names.map(({ id, name }) => ({ id, name, found: findSameExercise(name, library)?.id }))
  // What is left of "לחיצת כתפיים (ארנולד)" and of "דיפס (מקבילים) עם משקל" could be several exercises.
  const wrong = found.filter((row) => row.found && row.found !== row.id && ![1229, 1265].includes(row.id))
  expect(wrong).toEqual([])
})

test('every other name of an exercise leads to one in the file', () => {
  const names = new Set(records.map((record) => record.name))
  // The keys of `OTHER_NAMES` must be spelled exactly as in the file. After a rename there, the
  // old key shows up here.
  expect(Object.keys(OTHER_NAMES).filter((name) => !names.has(name))).toEqual([])
})

test('a plan of version 1.0.0 loses the exercises that were matched by mistake, with their cues', () => {
  const [lunge, pause, squat] = [65, 52, 13].map((id) => library.find((exercise) => exercise.id === id)!)
  // Builds an exercise as a stored plan has it: the name is what the coach wrote, while the id and
  // cues come from the library exercise it was matched with. The two may disagree, which is the
  // case under test.
  const stored = (name: string, { id: demo_ex_id, cues }: LibraryExercise) => ({
    ...newExercise(),
    name,
    demo_ex_id,
    cues,
  })
  const exercises = [stored('הליכה', lunge!), stored('סקוואט חופשי', pause!), stored('סקוואט בולגרי', squat!)]
  const [day] = enrichPlanForSave([{ ...newDay(), exercises }], library)
  // The walk names no exercise, so it loses its id together with the cues. The second one moves
  // from 52 to 13, and its cues must move along, or the steps would describe another exercise than
  // the video. `toMatchObject` ignores the other fields of the exercises.
  expect(day!.exercises).toMatchObject([
    { demo_ex_id: null, cues: null },
    { demo_ex_id: squat!.id, cues: squat!.cues },
    { demo_ex_id: squat!.id, cues: squat!.cues }, // the coach has chosen it
  ])
  // The same name and id lost their link above. With a `video_url`, the exercise still resolves to
  // the lunge, and the label is the lunge's name rather than the written "הליכה".
  const chosen = { ...stored('הליכה', lunge!), video_url: 'videos/65.mp4' }
  expect(resolveExerciseMedia(chosen, library)?.label).toBe(lunge!.name)
})

// Some of these share words with strength exercises. "סקוואט" alone finds the Barbell Back Squat,
// so the rest of "סקוואט לכיסא" has to prevent that match.
test.each([
  'סיבוב חיצוני לכתף עם גומייה',
  'הרמת כתף עם גומייה',
  'פתיחת כתף עם מקל',
  'סיבוב עמוד שדרה בישיבה',
  'גשר אגן',
  'צדפה עם גומייה',
  'ישיבה על הקיר',
  'יישור ברך בישיבה',
  'מתיחת המסטרינג עם רצועה',
  'סקוואט לכיסא',
  'עמידה על רגל אחת',
])('%s is gentle, and gets no video of another exercise', (name) => {
  expect(findSameExercise(name, library)).toBeUndefined()
})

test('the coach’s board lists the file’s exercises under the right muscle, with one known exception', () => {
  // Turns the board's groups into a lookup from each exercise to its group. If a name stood in two
  // groups, the later one would count.
  const known = new Map(
    Object.entries(COACH_EXERCISES).flatMap(([group, names]) =>
      Object.keys(names).map((name) => [name, group]),
    ),
  )
  const moved = new Set<string>()
  for (const { name, muscle_group } of library) {
    // Follows the path of a record: the library name becomes a name of the board, and that, with
    // the exercise's own muscle group, gives the group. Names that the board doesn't have are
    // skipped below, as there is no group to compare.
    const lift = recordExerciseName(name, COACH_EXERCISES)
    const group = recordGroup(lift, muscle_group, COACH_EXERCISES)
    // The board splits the legs into parts, the file has them as one group.
    if (known.has(lift) && group !== known.get(lift) && group !== 'רגליים') moved.add(`${name}: ${lift}`)
  }
  // Expects exactly this entry, a shrug that is taken for a shoulder press. The test thus fails if
  // another exercise moves, and also once this one no longer does, so that the exception doesn't
  // outlive its cause.
  expect([...moved]).toEqual(['משיכות כתפיים בסמית: לחיצת כתפיים בסמית'])
})
