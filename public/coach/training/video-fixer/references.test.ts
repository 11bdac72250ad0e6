/*
 * Checks how names are matched to library exercises, and how broken video references are found and
 * repaired in a plan. The table of names runs the matcher alone. The second part builds one plan
 * and one library, scans them once, and lets both tests read the same result. The repair test
 * therefore works on copies, and its expectations depend on the positions of the exercises in the
 * list.
 */
import { describe, expect, test } from 'vitest'
import {
  fromFile,
  type LibraryExercise,
  mergeCoachExercises,
} from '../../../../domain/training/exercise-library.ts'
import { matcherOf } from './match.ts'
import { type BrokenReference, brokenReferences, repairedPlan } from './references.ts'

/**
 * Ids count from 1 in the order of the names, so the third name has id 3 and the video
 * `/videos/3.mp4`.
 */
const library = (...names: string[]): LibraryExercise[] =>
  names.map((name, id) => fromFile({ id: id + 1, name, video: `/videos/${id + 1}.mp4` }))

// The score is the shared words divided by all distinct words. Three shared of four give 0.75,
// which is high; one of three gives 0.33, just under the least score of 0.34. Small words and
// single letters don't count, so a name made only of them finds nothing.
test.each([
  ['Hip-Thrust (מכונה)', ['hip thrust מכונה'], 'exact', 1],
  ['לאנג׳', ["לאנג'"], 'exact', 1],
  ['סקוואט', ['סקוואט חופשי', 'סקוואט גביע'], 'choose', 2],
  // An exercise that has every word of the name comes first, even with a lower score.
  ['כפיפת ברך', ['כפיפת ברך בשכיבה במכונה', 'כפיפת מרפק'], 'low', 2],
  ['לחיצת חזה מוט', ['לחיצת חזה מוט רחב'], 'high', 1],
  ['חתירה במוט', ['חתירה כבל'], 'none', 0],
  ['עם א', ['עם א ב'], 'none', 0],
  ['', ['סקוואט'], 'none', 0],
])('"%s" among %j is %s', (name, names, level, count) => {
  const match = matcherOf(library(...names))(name)
  // An exact match returns no options, so it is counted as one here.
  expect([match.level, match.level === 'exact' ? 1 : match.options.length]).toEqual([level, count])
})

describe('a plan with missing videos', () => {
  // The coach has their own video of the squat. The rowing exercise has none.
  const base = [...library('סקוואט', 'דדליפט', 'מתח רחב'), fromFile({ id: 9, name: 'חתירה', video: '' })]
  const all = mergeCoachExercises(base, [{ id: 5, name: 'סקוואט', video_url: '/own/squat.mp4' }])
  const exercises = [
    { name: 'סקוואט', demo_ex_id: 900, video_url: 'https://old.test/1' },
    { name: 'דדליפט', demo_ex_id: null, video_url: 'https://old.test/2' },
    { name: 'מתח', demo_ex_id: 901 },
    { name: 'חתירה', demo_ex_id: 902, video_url: 'https://works.test/row' },
    { name: 'סקוואט', demo_ex_id: 1, video_url: '/videos/1.mp4' }, // replaced by the coach's own video
    { name: 'סקוואט', demo_ex_id: 3_000_077, video_url: 'https://x.test/another-coach' },
    { name: 'דדליפט', demo_ex_id: 2, video_url: '' },
    { name: 'סקוואט', video_url: 'https://our.test/storage/v1/public/coach-assets/coach-exercises/1.mp4' },
    { name: 'דדליפט', video_url: 'https://x.test/storage/v1/public/coach-assets/coach-exercises/1.mp4' },
  ]
  const plan = { active: [{ day: 'א', exercises }], archive: [{ label: 'ישן' }] }
  // The second plan is a bare list of days, the old format. If it were scanned, each finding would
  // appear twice.
  const found = brokenReferences(
    [
      { client_email: 'dana@example.test', plan },
      { client_email: 'old@example.test', plan: plan.active },
    ],
    all,
    'https://our.test',
  )

  test('only broken references are found, and exercises without a video are never suggested', () => {
    expect(found.map(({ name, reason, match }) => [name, reason, match.level])).toEqual([
      ['סקוואט', 'התרגיל הוסר מהמאגר', 'exact'],
      ['דדליפט', 'סרטון חיצוני ישן', 'exact'],
      ['מתח', 'התרגיל הוסר מהמאגר', 'low'],
      ['חתירה', 'התרגיל הוסר מהמאגר', 'none'],
      ['דדליפט', 'סרטון חיצוני ישן', 'exact'],
    ])
  })

  test('identical names and chosen exercises are repaired, but not exercises that have changed since', () => {
    // Id 3 is the third name in the library. Its score is 1 of 2 words, 0.5, so without this pick
    // the row would be left alone.
    const rows = found.map((row): BrokenReference => (row.name === 'מתח' ? { ...row, pick: 3 } : row))
    const since = structuredClone(plan)
    // The row from the scan still has the old name, so it no longer fits this exercise. Of the
    // five rows, this one and the one without a match are skipped, which leaves three.
    since.active[0]!.exercises[1]!.name = 'דדליפט סומו'
    const { plan: repaired, count } = repairedPlan(since, rows, all)
    expect(count).toBe(3)
    const expected = structuredClone(since)
    // The trainee app doesn't know the ids of the coach's own videos.
    Object.assign(expected.active[0]!.exercises[0]!, { demo_ex_id: 3_000_005, video_url: '/own/squat.mp4' })
    Object.assign(expected.active[0]!.exercises[2]!, { demo_ex_id: 3, video_url: '' })
    Object.assign(expected.active[0]!.exercises[8]!, { demo_ex_id: 2, video_url: '' })
    // Comparing the whole plan also proves that the archive and the other exercises come through
    // unchanged.
    expect(repaired).toEqual(expected)
  })
})
