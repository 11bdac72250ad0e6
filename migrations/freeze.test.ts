import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, trainee } from '../tests/people.ts'

const db = await smallWorld()

const today = '2026-03-01'
const set = (who: string, until: string | null) =>
  db.as(
    who,
    (sql) =>
      sql`select frozen_until::text, coaching_end::text from set_freeze(${trainee}, ${today}, ${until})`,
  )

test.each<[string, { frozen: string | null; until: string | null; end: string }]>([
  ['a freeze of 14 days moves the end by 14', { frozen: null, until: '2026-03-15', end: '2026-04-24' }],
  ['a freeze that is over counts as none', { frozen: '2026-02-20', until: '2026-03-15', end: '2026-04-24' }],
  [
    'frozen again, the end moves by what was added',
    { frozen: '2026-03-11', until: '2026-03-15', end: '2026-04-14' },
  ],
  ['pressed twice, it counts once', { frozen: '2026-03-15', until: '2026-03-15', end: '2026-04-10' }],
  ['a shorter one gives days back', { frozen: '2026-03-15', until: '2026-03-08', end: '2026-04-03' }],
  ['ended early, it gives back the days ahead', { frozen: '2026-03-15', until: null, end: '2026-03-27' }],
  ['ended on its last day, it gives back none', { frozen: today, until: null, end: '2026-04-10' }],
  ['ended when it is over, nothing moves', { frozen: '2026-02-20', until: null, end: '2026-04-10' }],
])('%s', async (_rule, { frozen, until, end }) => {
  await db.sql`update clients set frozen_until = ${frozen}, coaching_end = '2026-04-10' where email = ${trainee}`
  expect(await set(coach, until)).toEqual([{ frozen_until: until, coaching_end: end }])
})

test('a deputy freezes nobody, and a trainee only ends his own freeze', async () => {
  await db.sql`update clients set frozen_until = '2026-03-11', coaching_end = '2026-04-10' where email = ${trainee}`
  expect(await set(deputy, '2026-03-15')).toHaveLength(0)
  await expect(set(trainee, '2026-03-15')).rejects.toThrow('אין הרשאה לשנות את השדה')
  expect(await set(trainee, null)).toEqual([{ frozen_until: null, coaching_end: '2026-03-31' }])
})
