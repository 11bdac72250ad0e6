/*
 * Checks which personal records lead to a message for the team and what it says. `told` runs the
 * real chain: `personalRecords` finds the records of today's lifts, and `teamRecords` compares
 * them with the earlier sets and the teammates' bests.
 */
import { expect, test } from 'vitest'
import { type MatesRecord, teamRecords } from './team-records.ts'
import { personalRecords } from './workout-log.ts'

/**
 * With the default 5 repetitions, 100 kg gives 100 × 35 / 30 = 116.7 and 90 kg gives 105, the
 * numbers that the cases below are built around.
 */
const lift = (name: string, weight: string, reps = '5') => ({
  name,
  sets: [{ weight, reps, completed: true, set_type: 'working' }],
})

/** Returns the messages when Dana logs sets, given her earlier sets and her teammates' records. */
function told(now: ReturnType<typeof lift>[], before: ReturnType<typeof lift>[], mates: MatesRecord[]) {
  // Each earlier exercise becomes a workout of its own.
  const history = before.map((exercise) => ({ day_name: null, exercises: [exercise] }))
  return teamRecords('דנה', personalRecords(now, history), now, history, mates).map((text) =>
    text.split('\n'),
  )
}
const guy = (exercise: string, orm: number) => ({ exercise, orm, name: 'גיא' })

test('only a record that becomes, raises or takes over the team’s best gets a message', () => {
  const lifted = '100 ק"ג × 5 חזרות • 1RM: 116.7 ק"ג 💪'
  const opened = [['🏆 @דנה פתח שיא נבחרת חדש בסקוואט!', lifted]]
  const raised = [['🏆 @דנה חיזק את שיאו בסקוואט!', lifted]]
  const taken = [['🏆 @דנה הוא האלוף החדש בסקוואט!', 'שבר את השיא הקודם שהחזיק @גיא', lifted]]
  // Equal numbers are not a win: 116.7 against a teammate's 116.7 gives no message. A teammate's
  // "squat" counts against the Hebrew name, so 110 there takes the title from Dana's earlier 105.
  const cases: [before: ReturnType<typeof lift>[], mates: MatesRecord[], texts: string[][]][] = [
    [[], [], opened],
    [[], [guy('מתח', 300)], opened],
    [[lift('סקוואט', '90')], [], raised],
    [[lift('סקוואט', '90')], [guy('squat', 90)], raised],
    [[lift('סקוואט', '90')], [guy('סקוואט', 105)], raised], // tied until now, so Dana was the holder
    [[lift('סקוואט', '90')], [guy('squat', 110)], taken],
    [[], [guy('סקוואט', 116.7)], []],
    [[], [guy('סקוואט', 120)], []],
    [[lift('סקוואט', '100')], [], []], // not even a personal record
    [[lift('squat', '110')], [], []], // a new spelling is a personal record, but not the team's best
  ]
  for (const [before, mates, texts] of cases)
    expect([before, mates, told([lift('סקוואט', '100')], before, mates)]).toEqual([before, mates, texts])
})

test('two spellings of one exercise are each compared with the best before the workout', () => {
  // The bests are not updated between records, so the second lift's 108 is measured against 50 and
  // not against the 116.7 just lifted.
  const texts = told([lift('סקוואט', '100'), lift('squat', '90', '6')], [], [guy('סקוואט', 50)])
  expect(texts.map(([headline]) => headline)).toEqual([
    '🏆 @דנה הוא האלוף החדש בסקוואט!',
    '🏆 @דנה הוא האלוף החדש בsquat!',
  ])
  // The lift is the third line here, because a takeover has two lines before it.
  expect(texts[1]![2]).toBe('90 ק"ג × 6 חזרות • 1RM: 108 ק"ג 💪')
})
