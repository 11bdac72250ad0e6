/*
 * Checks when saving a cycle overwrites the stored one and when it first moves the old one to the
 * history. The tests save through save_cycle and end through end_cycle as a given person, then
 * compare what is left in cycles and cycle_history.
 */
import { beforeEach, expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, trainee } from '../tests/people.ts'

const db = await smallWorld()

const compounds = [{ name: 'טסטוסטרון', dose: '250mg', inj_per_week: '2' }]
/**
 * The defaults describe one unchanging cycle, so each call below names just what differs from it.
 */
const save = (
  who: string,
  status: string,
  goal = 'mass',
  details = '',
  start = '2026-01-01',
  taken: object[] = compounds,
) =>
  db.as(
    who,
    (sql) =>
      sql`select status from save_cycle(${trainee}, ${status}, ${goal}, ${details}, ${start}, ${sql.json(taken as never)})`,
  )
/**
 * Returns the ended cycle, or no row if there was none to end.
 */
const end = (who: string) => db.as(who, (sql) => sql`select status from end_cycle(${trainee})`)
const past = async () =>
  (await db.sql`select status || ' ' || goal as was from cycle_history order by created_at`).map(
    ({ was }) => was,
  )

// The tests read both tables whole, so each has to start with them empty.
beforeEach(async () => {
  await db.sql`delete from cycles`
  await db.sql`delete from cycle_history`
})

test('a new status or goal moves the stored cycle to the history once; other changes overwrite it', async () => {
  await save(coach, 'natural')
  // Only the details differ, so the stored cycle is overwritten.
  await save(coach, 'natural', 'mass', 'יותר מים')
  expect(await past()).toEqual([])
  await save(coach, 'blast')
  await save(coach, 'blast')
  await save(coach, 'blast', 'cut')
  // The cycle went from natural mass to blast mass to blast cut. The first two are past, and
  // saving the same blast twice added nothing.
  expect(await past()).toEqual(['natural mass', 'blast mass'])
  const [now] = await db.sql`select status, goal, compounds, coach_email from cycles`
  expect(now).toEqual({ status: 'blast', goal: 'cut', compounds, coach_email: coach })
})

test('another start together with other compounds begins a new cycle, and one of them alone is a correction', async () => {
  const other = [{ name: 'ננדרולון', dose: '200mg', inj_per_week: '1' }]
  await save(coach, 'blast', 'mass', '', '2026-01-01', [])
  await save(coach, 'blast', 'mass', '', '2026-01-02') // nothing was noted yet that could get lost
  await save(coach, 'blast', 'mass', '', '2026-01-03')
  // Pages add an id to each compound and send along an unfilled row. Neither may count as other
  // compounds, or the new date in the next save would begin a new cycle.
  const asPagesSendThem = [...compounds.map((one) => ({ id: '0', ...one })), { id: '1', name: '', dose: '' }]
  await save(coach, 'blast', 'mass', '', '2026-01-04', asPagesSendThem)
  await save(coach, 'blast', 'mass', '', '2026-01-03')
  await save(coach, 'blast', 'mass', '', '2026-01-03', other)
  expect(await past()).toEqual([])
  // Now the start and the compounds both differ from what is stored, so the cycle with 2026-01-03
  // and the other compound becomes history.
  await save(coach, 'blast', 'mass', '', '2026-06-01')
  expect(await db.sql`select start_date::text, compounds from cycle_history`).toEqual([
    { start_date: '2026-01-03', compounds: other },
  ])
})

test('ending a cycle moves it to the history; ending it again changes nothing', async () => {
  await save(coach, 'cruise')
  expect(await end(coach)).toHaveLength(1)
  expect(await end(coach)).toHaveLength(0)
  expect(await past()).toEqual(['cruise mass'])
  expect(await db.sql`select from cycles`).toHaveLength(0)
})

test('neither a deputy nor the trainee can change or end a cycle', async () => {
  await save(coach, 'trt')
  for (const who of [deputy, trainee]) {
    // Saving fails with an error, while ending just finds no cycle that they may touch and returns
    // nothing.
    await expect(save(who, 'natural')).rejects.toThrow('row-level security')
    expect(await end(who)).toHaveLength(0)
  }
  expect(await past()).toEqual([])
  expect(await db.sql`select from cycles where status = 'trt'`).toHaveLength(1)
})
