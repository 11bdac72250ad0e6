/*
 * Checks how the SQL function set_freeze moves a trainee's coaching_end when a freeze is set,
 * changed or ended, and who may do so. The cases run against one shared database, so they write
 * the starting dates themselves before they call the function. The last test also changes the
 * columns directly, without the function.
 */
import { expect, test } from 'vitest'
import { calendarDay as day } from '../example/days.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, trainee } from '../tests/people.ts'

const db = await smallWorld()

const today = '2026-03-01'
/**
 * Passing null as until ends the freeze. Without permission, the answer is either no row or an
 * error, depending on who asks.
 */
const set = (who: string, until: string | null) =>
  db.as(
    who,
    (sql) =>
      sql`select frozen_until::text, coaching_end::text from set_freeze(${trainee}, ${today}, ${until})`,
  )

test.each<[string, { frozen: string | null; until: string | null; end: string }]>([
  ['a freeze of 14 days moves the end by 14', { frozen: null, until: '2026-03-15', end: '2026-04-24' }],
  ['an expired freeze is ignored', { frozen: '2026-02-20', until: '2026-03-15', end: '2026-04-24' }],
  [
    'extending a freeze moves the end by the added days',
    { frozen: '2026-03-11', until: '2026-03-15', end: '2026-04-14' },
  ],
  [
    'the same freeze sent twice counts once',
    { frozen: '2026-03-15', until: '2026-03-15', end: '2026-04-10' },
  ],
  ['shortening a freeze gives days back', { frozen: '2026-03-15', until: '2026-03-08', end: '2026-04-03' }],
  [
    'ending a freeze early gives its remaining days back',
    { frozen: '2026-03-15', until: null, end: '2026-03-27' },
  ],
  ['ending a freeze on its last day gives no days back', { frozen: today, until: null, end: '2026-04-10' }],
  ['ending an expired freeze changes no date', { frozen: '2026-02-20', until: null, end: '2026-04-10' }],
])('%s', async (_rule, { frozen, until, end }) => {
  // Counting starts from the later of today and the old freeze: from 2026-03-11 to 2026-03-15 adds
  // 4 days, so 04-10 becomes 04-14. An expired 02-20 counts as today, which gives 14 days.
  await db.sql`update clients set frozen_until = ${frozen}, coaching_end = '2026-04-10' where email = ${trainee}`
  expect(await set(coach, until)).toEqual([{ frozen_until: until, coaching_end: end }])
})

test('a deputy can’t freeze a trainee, and a trainee can only end their own freeze', async () => {
  await db.sql`update clients set frozen_until = '2026-03-11', coaching_end = '2026-04-10' where email = ${trainee}`
  expect(await set(deputy, '2026-03-15')).toHaveLength(0)
  await expect(set(trainee, '2026-03-15')).rejects.toThrow('אין הרשאה לשנות את השדה')
  // Ten days from 03-01 to 03-11 are unused, so the end goes back from 04-10 to 03-31.
  expect(await set(trainee, null)).toEqual([{ frozen_until: null, coaching_end: '2026-03-31' }])

  await db.sql`update clients set frozen_until = ${day(10)}, coaching_end = ${day(50)} where email = ${trainee}`
  // A direct update must give the same days back: with 10 days of freeze left, only day 40 is
  // accepted here, not day 50.
  const end = (coaching_end: string) =>
    db.as(
      trainee,
      (sql) => sql`update clients set ${sql({ frozen_until: null, coaching_end })} where email = ${trainee}`,
    )
  await expect(end(day(50))).rejects.toThrow('אין הרשאה לשנות את השדה') // keeps the unused days
  await end(day(40))
})
