/*
 * Checks the exercise library from merging the coach's rows to the videos and cues that end up in
 * a plan. The helpers build a small library and a plan of one day with one exercise, then return
 * that exercise as a save would store it. The tests follow such an exercise through matching by
 * name, saving, renaming and display. Many of them separate what was matched automatically, which
 * may be replaced or removed, from what the coach chose, which must stay.
 */
import { expect, test } from 'vitest'
import {
  type ExerciseFileRecord,
  fromFile,
  type LibraryExercise,
  mergeCoachExercises,
} from './exercise-library.ts'
import { findLibraryMatch, findSameExercise } from './exercise-match.ts'
import {
  enrichPlanForSave,
  NO_DEMO,
  needsVideo,
  renamedExercise,
  resolveExerciseMedia,
  withOwnVideos,
} from './exercise-media.ts'
import { demoChoices, splitAtMatch, suggestedExercises } from './exercise-search.ts'
import { newDay, newExercise } from './plan.ts'

/**
 * Fields that are not given become empty strings in `fromFile`, so an exercise has no video or
 * cues unless the test names them.
 */
const exercise = (id: number, name: string, rest: Partial<ExerciseFileRecord> = {}): LibraryExercise =>
  fromFile({ id, name, ...rest })

/**
 * The given fields are spread last, so they override the defaults of a new exercise.
 */
const plan = (exercise: object) => [{ ...newDay(), exercises: [{ ...newExercise(), ...exercise }] }]
const saved = (exercise: object, library: LibraryExercise[]) =>
  enrichPlanForSave(plan(exercise), library)[0]!.exercises[0]!

test('a coach’s row replaces the exercise of the same name and keeps its cues', () => {
  const base = [exercise(1, 'סקוואט', { cues: '1. רדו' }), exercise(2, 'לחיצת חזה')]
  // ' Plank ' and 'plank' have the same key, so row 9 takes the place that row 7 got at the end of
  // the list. Row 10 has an empty key and is skipped.
  const rows = [
    { id: 7, name: ' Plank ', video_url: 'https://films.test/a.mp4' },
    { id: 8, name: 'סקוואט ', video_url: 'https://films.test/b.mp4' },
    { id: 9, name: 'plank', video_url: 'https://films.test/c.mp4' },
    { id: 10, name: '  ', video_url: 'https://films.test/d.mp4' },
  ]
  const merged = mergeCoachExercises(base, rows)
  // Row 8 keeps index 0 of the exercise it replaces, gets the id 3,000,000 + 8 and, having no cues
  // itself, inherits the old ones.
  expect(merged.map(({ id, cues }) => [id, cues])).toEqual([
    [3000008, '1. רדו'],
    [2, ''],
    [3000009, ''],
  ])
  // Merging must leave `base` unchanged, or the second merge would start from different exercises.
  expect(mergeCoachExercises(base, rows)).toEqual(merged)
})

/**
 * The no-break space must separate words like a normal one. Otherwise עם would stick to the word
 * before it and the match by one shared word would fail. The blank name must not match anything.
 */
const NAMES = [
  'לחיצת חזה במוט בשיפוע',
  'לחיצת חזה',
  'כפיפת מרפקים\u00a0עם משקולות ',
  'פשיטת ברך במכונה',
  'Hip Thrust',
  ' ',
]

// An equal name comes before one that merely contains the text: 'לחיצת חזה' finds the second
// entry, although the first contains it too.
test.each([
  ['  לחיצת חזה ', 'לחיצת חזה'],
  ['hip thrust', 'Hip Thrust'],
  // The first name that contains the text wins, not the closest one.
  ['חזה', 'לחיצת חזה במוט בשיפוע'],
  ['לחיצת חזה בסמית', 'לחיצת חזה'],
  // One shared word of four is just enough, one of five is not.
  ['כפיפה עם כבל', 'כפיפת מרפקים\u00a0עם משקולות '],
  ['כפיפה איטית מאוד עם כבל', undefined],
  ['א ב ג', undefined],
  ['   ', undefined],
  [undefined, undefined],
])('%j matches the library’s %j', (name, found) => {
  const library = NAMES.map((text, i) => exercise(i + 1, text))
  expect(findLibraryMatch(name, library)?.name).toBe(found)
  expect(findLibraryMatch(name, [])).toBeUndefined()
})

test('an id missing from the library: shown by address, then by name; saved as stored; still needs a video', () => {
  const video = 'https://films.test/1.mp4'
  const library = [exercise(1, 'סקוואט', { video, cues: '1. רדו' })]
  const gone = { ...newExercise(), name: 'סקוואט', demo_ex_id: 99 }
  // No record has id 99, so the video comes from the record with the same name and is marked
  // 'auto'. A stored address takes precedence over that and counts as 'manual'.
  expect(resolveExerciseMedia(gone, library)).toMatchObject({ video, source: 'auto' })
  expect(resolveExerciseMedia({ ...gone, video_url: 'https://films.test/9.mp4' }, library)).toMatchObject({
    video: 'https://films.test/9.mp4',
    source: 'manual',
  })
  // The save doesn't fill in the video or cues of the record with the same name, because the
  // exercise still refers to an id.
  expect(saved(gone, library)).toMatchObject({ demo_ex_id: 99, video_url: '', cues: null })
  expect(needsVideo(gone, library)).toBe(true)
  // Without the dangling id, the match by name supplies a film, so nothing is needed. An exercise
  // with a blank name is not reported either, even with the id.
  expect(needsVideo({ ...gone, demo_ex_id: null }, library)).toBe(false)
  expect(needsVideo({ ...gone, name: ' ' }, library)).toBe(false)
})

test('a save adds the video and cues matched by name, and renaming the exercise removes them', () => {
  const library = [
    exercise(1, 'סקוואט', { video: 'videos/1.mp4', cues: '1. רדו' }),
    exercise(2, 'מתח', { video: 'videos/2.mp4' }),
  ]
  const pinned = saved({ name: 'סקוואט' }, library)
  expect(pinned).toMatchObject({ demo_ex_id: 1, video_url: 'videos/1.mp4', cues: '1. רדו' })
  // The new name has a video of its own in the library, but renaming only clears the fields and
  // doesn't fill them again.
  expect(renamedExercise(pinned, 'מתח', library)).toMatchObject({
    demo_ex_id: null,
    video_url: '',
    cues: null,
  })

  // The name matches record 1 but the video is that of record 2, so it counts as the coach's
  // choice and survives the rename.
  const chosen = { ...pinned, demo_ex_id: 2, video_url: 'videos/2.mp4' }
  expect(renamedExercise(chosen, 'סקוואט רחב', library)).toMatchObject({
    demo_ex_id: 2,
    video_url: 'videos/2.mp4',
  })
})

test('another exercise lends neither its video nor its cues, and what was removed stays removed', () => {
  const library = [
    exercise(1, 'סקוואט על קופסה', { video: 'videos/1.mp4', cues: '1. שבו על הקופסה' }),
    exercise(2, 'מתח', { video: 'videos/2.mp4', cues: '1. משכו' }),
    exercise(3, "לאנג'ים בהליכה", { cues: '1. המשקולות לצידי הגוף' }),
  ]
  // 'הליכה' occurs inside 'בהליכה' in record 3, but part of a word doesn't make it the same
  // exercise.
  expect(saved({ name: 'הליכה' }, library).cues).toBeNull()
  // This name shares only על with record 1. That is one word of three, enough for the loose match
  // by name, but a save must not store another exercise's video or cues on that basis.
  const walk = saved({ name: 'הליכה על הליכון' }, library)
  expect(walk).toMatchObject({ demo_ex_id: null, video_url: '', cues: null })
  expect(saved({ name: 'מתח רחב' }, library).cues).toBe('1. משכו')
  // The coach has chosen this video, and its cues came with it.
  expect(saved({ name: 'משהו אחר', demo_ex_id: 2, cues: '1. משכו' }, library).cues).toBe('1. משכו')

  // `NO_DEMO` records that the video was removed, so neither a save nor the display may bring one
  // back by name. Cues are still added for the exact name, but not for 'מתח רחב', which does get
  // them without this mark.
  const removed = { ...newExercise(), name: 'מתח', demo_ex_id: NO_DEMO }
  expect(saved(removed, library)).toMatchObject({ demo_ex_id: NO_DEMO, video_url: '', cues: '1. משכו' })
  expect(saved({ ...removed, name: 'מתח רחב' }, library).cues).toBeNull()
  expect(resolveExerciseMedia(removed, library)).toBeNull()
  // The removal applied to the old name only, so renaming resets it to null.
  expect(renamedExercise(removed, 'סקוואט', library).demo_ex_id).toBeNull()
})

test('renaming also removes a video that was matched before the coach added their own', () => {
  const base = [
    exercise(1, 'לחיצת חזה', { video: 'videos/1.mp4', cues: 'שכמות' }),
    exercise(2, 'סקוואט', { cues: '1. רדו' }),
  ]
  const film = 'https://films.test/own.mp4'
  const bench = saved({ name: 'לחיצת חזה בסמית' }, base)
  const squat = saved({ name: 'סקוואט' }, base)
  // Two rows have the squat's name, so the second replaces the first, which had replaced record 2.
  // The original is then two steps down the chain of `replaced`. The bench press in the Smith
  // machine matched record 1 before and now has a record of its own.
  const library = mergeCoachExercises(base, [
    { id: 1, name: 'סקוואט', video_url: film },
    { id: 2, name: 'סקוואט', video_url: film },
    { id: 3, name: 'לחיצת חזה בסמית', video_url: film },
  ])
  expect([bench, squat].map(({ demo_ex_id }) => demo_ex_id)).toEqual([1, 2])
  // Both stored ids differ from what the names match now, yet they must be recognised as earlier
  // automatic matches and not taken for the coach's choice.
  for (const exercise of [bench, squat])
    expect(renamedExercise(exercise, 'מתח', library)).toMatchObject({
      demo_ex_id: null,
      video_url: '',
      cues: null,
    })
})

test('a coach’s own exercise that has the words of a name comes before the platform’s other name for it', () => {
  const base = [exercise(1, 'דדליפט קלאסי'), exercise(2, 'דדליפט עם מוט משושה')]
  const library = mergeCoachExercises(base, [
    { id: 7, name: 'דדליפט במוט', video_url: 'https://films.test/d.mp4' },
  ])
  // Record 2 contains the whole text but is another exercise, so the base list gives record 1. The
  // coach's row wins once it is merged, although it stands last.
  expect([base, library].map((all) => findSameExercise('דדליפט עם מוט', all)?.id)).toEqual([1, 3000007])
})

test('renaming also removes a video that version 1.1.0 matched to another exercise', () => {
  const library = [
    exercise(1, 'פוש פרס (לחיצת כתפיים במוט)', { video: 'videos/1.mp4' }),
    exercise(2, 'לחיצת כתפיים בעמידה עם מוט', { video: 'videos/2.mp4' }),
  ]
  const press = { ...newExercise(), name: 'לחיצת כתפיים עם מוט', demo_ex_id: 1, video_url: 'videos/1.mp4' }
  // The name now matches record 2 while the plan holds record 1. The rename must still clear it.
  expect(findSameExercise(press.name, library)?.id).toBe(2)
  expect(renamedExercise(press, 'לחיצת כתפיים', library)).toMatchObject({ demo_ex_id: null, video_url: '' })
})

test('a video that the coach uploads appears in plans that refer to the record without a video', () => {
  const base = [exercise(1, 'סקוואט'), exercise(2, 'מתח')]
  const pinned = saved({ name: 'סקוואט' }, base)
  // The merged list has the coach's record in place of record 1, so the plan's old id has to lead
  // to 3,000,000 + 5.
  const library = mergeCoachExercises(base, [
    { id: 5, name: 'סקוואט', video_url: 'https://films.test/s.mp4' },
  ])
  const others = plan({ name: 'מתח', demo_ex_id: 2 })
  // `toBe` requires the same array, not an equal copy, when no exercise changes.
  expect(withOwnVideos(others, library)).toBe(others) // nothing to save
  const [day] = enrichPlanForSave(withOwnVideos(plan(pinned), library), library)
  expect(day!.exercises[0]).toMatchObject({ demo_ex_id: 3000005, video_url: 'https://films.test/s.mp4' })
})

test('a drawn clip is shown, counts as no film, and gives way to the coach’s film, also in stored plans', () => {
  // An address in the videos folder with a number as its file name is a drawing to `isFilmed`; the
  // address on another host below is a film.
  const drawn = exercise(13, 'סקוואט', { video: 'videos/13.mp4', thumb: 'thumbs/13.jpg' })
  const film = 'https://films.test/squat.mp4'
  const library = mergeCoachExercises([drawn], [{ id: 7, name: 'סקוואט', video_url: film }])
  const stored = saved({ name: 'סקוואט' }, [drawn])
  expect(stored).toMatchObject({ demo_ex_id: 13, video_url: 'videos/13.mp4' })
  // Covers a plan that refers to the drawing by id and one that has only its address.
  for (const plain of [stored, { ...stored, demo_ex_id: null }]) {
    expect(resolveExerciseMedia(plain, [drawn])).toMatchObject({ video: 'videos/13.mp4' })
    expect(needsVideo(plain, [drawn])).toBe(true)
    expect(resolveExerciseMedia(plain, library)).toMatchObject({ video: film })
    const [day] = enrichPlanForSave(withOwnVideos(plan(plain), library), library)
    expect(day!.exercises[0]).toMatchObject({ demo_ex_id: 3000007, video_url: film })
  }
})

test('the demo list starts with the videos closest to the exercise’s name', () => {
  const library = ['מתח', 'סקוואט', 'סקוואט בולגרי'].map((name, i) =>
    exercise(i, name, { video: 'videos/1.mp4' }),
  )
  // The goblet squat has no video, so it must not be offered, although its name contains the text.
  const names = (search: string) =>
    demoChoices([...library, exercise(9, 'סקוואט גובלט')], search, 'סקוואט').map((e) => e.name)
  // The equal name comes first, then the name that contains it, then the rest, whatever their
  // order in the library.
  expect(names('')).toEqual(['סקוואט', 'סקוואט בולגרי', 'מתח'])
  expect(names(' בולג ')).toEqual(['סקוואט בולגרי'])
  // Letter case is ignored in the search, but the parts keep the case of the name.
  expect(splitAtMatch('Hip Thrust במוט', 'thr')).toEqual(['Hip ', 'Thr', 'ust במוט'])
})

test.each(["לאנג'", 'לאנג׳', 'לאנג’'])('%s finds the lunge, whichever quote mark its name has', (typed) => {
  const library = [exercise(1, 'סקוואט'), exercise(2, "לאנג' לאחור"), exercise(3, 'לאנג׳ צידי')]
  expect(suggestedExercises(typed, library).map(({ id }) => id)).toEqual([2, 3])
  // The middle part is cut from the name as written, so it keeps the name's own mark and not the
  // typed one.
  expect(splitAtMatch('לאנג׳ צידי', typed)).toEqual(['', 'לאנג׳', ' צידי'])
  expect(findLibraryMatch(`${typed} צידי`, library)?.id).toBe(3)
})
