/*
 * Runs one untidy AI answer through `readPlanAnswer` and checks all three results: the editor's
 * days, the names without a library match and the names with unreadable sets. Two further tests
 * cover the reading of the request text, which decides about an own split and about powerlifting.
 */
import { expect, test } from 'vitest'
import { fromFile } from './exercise-library.ts'
import { readPlanAnswer } from './plan-answer.ts'
import { hasCustomStructure, isPowerlifting } from './plan-request.ts'

/**
 * Only the first exercise has a video and cues, so a match with the second shows what remains
 * without them.
 */
const library = [
  fromFile({ id: 1, name: 'לחיצת חזה במוט', video: 'press.mp4', cues: 'לאט' }),
  fromFile({ id: 2, name: 'פרפר חזה במכונה' }),
  fromFile({ id: 3, name: 'כפיפות מרפקים בכבל תחתון' }),
]

test('a value may have either of its two keys, and videos and cues come from the library', () => {
  const { days, unknown, unread } = readPlanAnswer(
    [
      {
        name: 'יום א׳',
        exercises: [
          {
            name: 'לחיצת חזה',
            sets_reps: '2×8-12',
            notes: 'לא בסופר-סט, שליטה מלאה',
            demo_ex_id: 99,
            tags: ['חזה'],
            video_url: 'https://evil.test',
          },
          { name: 'פרפר חזה במכונה', sets: '1×20', description: 'כיווץ', rest_time: '60', cues: 'של ה-AI' },
          { name: 'כפיפת מרפק', sets_reps: 3 },
          {
            name: 'דמיוני לגמרי',
            sets: '3 סטים עד כשל',
            cues: 'נסה',
            technique: 'drop_set',
            video_url: 'https://evil.test',
          },
          {},
        ],
      },
      { day: 'יום ב׳', muscles: 'גב', exercises: null },
      'בהצלחה!',
    ],
    library,
  )
  // The text among the days is dropped. `muscles` came as a text instead of a list, so it becomes
  // empty rather than breaking the day.
  expect(days.map(({ day, muscles }) => [day, muscles])).toEqual([
    ['יום א׳', []],
    ['יום ב׳', []],
  ])
  const [press, fly, curl, invented] = days[0]!.exercises
  expect(press).toMatchObject({
    name: 'לחיצת חזה',
    video_url: 'press.mp4',
    demo_ex_id: 1,
    cues: 'לאט',
    linked_next: false, // only the AI's own mark joins exercises, not a word in a note
    description: 'לא בסופר-סט, שליטה מלאה',
  })
  expect(press!.sets).toHaveLength(2)
  // Lists other than `muscles`, `exercises` and `sets` are removed from each record.
  expect(press).not.toHaveProperty('tags')
  // The AI wrote the rest time as text. It is dropped, and the default of 90 seconds applies.
  expect(fly).toMatchObject({ description: 'כיווץ', rest_time: 90, cues: null, demo_ex_id: 2 })
  // Only the same exercise lends its video.
  expect(curl).toMatchObject({ name: 'כפיפת מרפק', demo_ex_id: null })
  // Without a match the AI's cues stay, but its address isn't among the library's videos and
  // becomes empty.
  expect(invented).toMatchObject({ video_url: '', demo_ex_id: null, cues: 'נסה', technique: 'drop_set' })
  expect(unknown).toEqual(['כפיפת מרפק', 'דמיוני לגמרי', ''])
  // Only a text can be unread: the number 3 in `sets_reps` isn't reported.
  expect(unread).toEqual(['דמיוני לגמרי'])
})

// The limit is strict: at 80 characters one named day isn't enough, at 81 it is. Length alone
// never suffices, as the last request shows.
test('a request has its own structure when it is long and names a split', () => {
  const long = (text: string, length: number) => text.padEnd(length, '.')
  expect(
    [long('PUSH', 80), long('push', 81), long('יום ב: גב', 81), long('מסה', 81)].map(hasCustomStructure),
  ).toEqual([false, true, true, false])
})

test.each([
  ['powerlifting', '', true],
  ['mass', 'תוכנית לפאוורליפטינג', true],
  ['mass', 'פאוור ליפטינג', true],
  [null, 'לשפר 1rm בסקוואט', true],
  ['mass', 'פאוור', false],
])('the goal %s with the request "%s" is powerlifting: %s', (goal, request, is) => {
  expect(isPowerlifting(goal, request)).toBe(is)
})
