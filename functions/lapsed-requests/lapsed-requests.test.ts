import { afterAll, expect, test } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { addDays } from '../../domain/calendar.ts'
import { israelToday } from '../../domain/israel-day.ts'
import { smallWorld } from '../../tests/database.ts'
import { coach, owner } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const { mail } = standIns(server.settings)

/**
 * Returns the body whatever the status, so a failed run can be checked by its text too.
 */
async function run() {
  const authorization = `Bearer ${server.settings.serverKey}`
  const answer = await fetch(`${server.url}/functions/v1/lapsed-requests`, {
    method: 'POST',
    headers: { authorization },
  })
  return answer.text()
}

test('whoever got no answer in time is mailed once for each request, also after a failure', async () => {
  const daysAgo = (days: number) => addDays(israelToday().ymd, -days)
  const requests: [name: string, status: string, since: string][] = [
    ['new', 'pending', daysAgo(0)],
    ['lapsed', 'pending', daysAgo(8)],
    ['marked', 'expired', daysAgo(8)],
    ['long-ago', 'expired', daysAgo(30)],
    ['answered', 'active', daysAgo(8)],
  ]
  for (const [name, freelancer_status, pending_since] of requests) {
    // The period ends a day before it starts, so no coaching is running for these people.
    const period = { coaching_start: daysAgo(8), coaching_end: daysAgo(9) }
    await db.sql`insert into clients ${db.sql({ email: `${name}@example.test`, coach_email: owner, freelancer_status, pending_since, ...period })}`
  }
  // The 500 goes to the first mail, to 'lapsed'. `tellOnce` then restores the old mark, so the
  // second run mails that person and the third finds nobody.
  mail.next({ status: 500 })
  expect(await run()).toContain('told 1; not told: lapsed@example.test')
  expect([await run(), await run()]).toEqual(['ok — told 1', 'ok — told 0'])
  expect(mail.sent.flatMap(({ body }) => body.to)).toEqual([
    'lapsed@example.test', // failed
    'marked@example.test',
    'lapsed@example.test',
  ])
  // The mark holds the date of the request that was told of. A new request from 7 days ago differs
  // from the marked 8, so it is mailed.
  await db.sql`update clients set freelancer_status = 'pending', pending_since = ${daysAgo(7)} where email = 'marked@example.test'`
  expect(await run()).toBe('ok — told 1')
})

test('only people who may ask again are mailed: not after a renewal with their coach, but if that coach is gone', async () => {
  const daysAgo = (days: number) => addDays(israelToday().ymd, -days)
  for (const [name, coach_email, client_type] of [
    ['renewed', coach, 'coaching'],
    ['punch-card', coach, 'studio'],
    ['left-alone', 'removed@example.test', 'coaching'],
  ]) {
    // The studio period ended 4 days ago; the others run for 26 more days.
    const period = { coaching_start: daysAgo(4), coaching_end: daysAgo(client_type === 'studio' ? 4 : -26) }
    const request = { freelancer_status: 'pending', pending_since: daysAgo(8) }
    await db.sql`insert into clients ${db.sql({ email: `${name}@example.test`, coach_email, client_type, ...period, ...request })}`
  }
  const before = mail.sent.length
  expect(await run()).toBe('ok — told 1')
  expect(mail.sent.slice(before).flatMap(({ body }) => body.to)).toEqual(['left-alone@example.test'])
})

test('a flood of requests with strangers’ addresses is mailed in small parts, and broken addresses hold up nobody', async () => {
  const since = addDays(israelToday().ymd, -8)
  await db.sql`insert into clients (email, coach_email, freelancer_status, pending_since, coaching_start, coaching_end)
    select n || '@stranger.test', ${owner}, 'pending', ${since}, ${since}, ${since}::date - 1 from generate_series(1, 41) n`
  // The first run tries 22 people: 2 fail and 20 are told. Of the 21 left, the second run tells
  // 20. The last one fails in the third run and is told in the fourth.
  mail.next({ status: 500 })
  mail.next({ status: 500 })
  expect([await run(), await run()]).toEqual(['ok — told 20', 'ok — told 20'])
  mail.next({ status: 500 })
  expect(await run()).toContain('told 0; not told: ') // everybody was tried, so it may run again
  expect(await run()).toBe('ok — told 1')
})
