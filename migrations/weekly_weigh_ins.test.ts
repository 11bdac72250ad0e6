/*
 * Runs `send_weekly_weigh_ins` on weigh-ins dated relative to the current week and compares the
 * messages it writes. `day` is the base for both date formats: `stored` for the rows and `shown`
 * for the expected text. The tests share one database whose clients are kept between tests, so the
 * test that adds clients deletes them at its end.
 */
import { beforeEach, expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, otherTrainee, trainee } from '../tests/people.ts'

const db = await smallWorld()
beforeEach(() => db.sql`truncate progress_entries, weigh_in_reports, messages`)

/** Returns the date in Israel that is `offset` days after this week's Sunday. */
function day(offset: number) {
  // The 'en-CA' format gives year-month-day, which `Date` reads as midnight UTC. That is why only
  // UTC methods are used from here on: local ones could land on another day.
  const today = new Date(new Date().toLocaleDateString('en-CA', { timeZone: 'Asia/Jerusalem' }))
  // Sunday is day 0. On Wednesday the 14th with offset 4 this gives 14 − 3 + 4 = 15, the Thursday.
  // Results outside the month roll over to the next or previous one.
  today.setUTCDate(today.getUTCDate() - today.getUTCDay() + offset)
  return today
}
const stored = (offset: number) => day(offset).toISOString().slice(0, 10)
const shown = (offset: number) => `${day(offset).getUTCDate()}/${day(offset).getUTCMonth() + 1}`
const weighIn = (client_email: string, offset: number, weight: number | null) =>
  db.sql`insert into progress_entries ${db.sql({ client_email, coach_email: '', date: stored(offset), weight })}`
const send = async (force = false) =>
  (await db.sql`select sent from send_weekly_weigh_ins(${force})`)[0]!.sent
const sent = () => db.sql`select coach_email, client_email, sender_email, content from messages`

test('the coach gets the weigh-ins from Sunday to Thursday and their average', async () => {
  // Offsets −1 and 5 lie just outside Sunday to Thursday, and their weights are far enough off to
  // distort the average if they were counted.
  await weighIn(trainee, -1, 90)
  await weighIn(trainee, 0, 80)
  await weighIn(trainee, 2, 79.45)
  // An entry without a weight gets no line and doesn't count: (80 + 79.45 + 79.1) / 3 ≈ 79.5, from
  // three weigh-ins.
  await weighIn(trainee, 3, null)
  await weighIn(trainee, 4, 79.1)
  await weighIn(trainee, 5, 95)
  expect(await send()).toBe(1)
  const content = `⚖️ שקילות השבוע — דנה מזרחי
${shown(0)}–${shown(4)}

${shown(0)} יום ראשון — 80 ק״ג
${shown(2)} יום שלישי — 79.5 ק״ג
${shown(4)} יום חמישי — 79.1 ק״ג
━━━━━━━━━━
ממוצע שבועי: 79.5 ק״ג (3 שקילות)`
  expect(await sent()).toEqual([
    { coach_email: coach, client_email: trainee, sender_email: trainee, content },
  ])
})

test('no report is sent without a weigh-in in the week, without a coach, or after the coaching has ended', async () => {
  await weighIn(trainee, 5, 80)
  await weighIn(trainee, 6, 80)
  // Two of these five get a report: the one whose coaching ends on Sunday itself, and the studio
  // client, whose end date is ignored.
  const people = [
    { email: 'alone@example.test', coach_email: null, coaching_end: '2099-01-01' },
    { email: 'blank@example.test', coach_email: '', coaching_end: '2099-01-01' },
    { email: 'ended@example.test', coach_email: coach, coaching_end: stored(-1) },
    { email: 'ending@example.test', coach_email: coach, coaching_end: stored(0) },
    { email: 'card@example.test', coach_email: coach, coaching_end: stored(-1), client_type: 'studio' },
  ]
  // The null comes before the spread so that a person's own type replaces it and all rows have the
  // same columns.
  await db.sql`insert into clients ${db.sql(people.map((person) => ({ client_type: null, ...person, coaching_start: '2020-01-01' })))}`
  for (const { email } of people) await weighIn(email, 1, 70)
  expect(await send()).toBe(2)
  expect((await sent()).map(({ client_email }) => client_email).sort()).toEqual([
    'card@example.test', // a punch card has no end
    'ending@example.test',
  ])
  await db.sql`delete from clients where email = any(${people.map((person) => person.email)})`
})

test('a report that can’t be sent holds up no other, and is sent by the next run', async () => {
  for (const email of [otherTrainee, trainee]) await weighIn(email, 0, 80)
  // Makes the message about one trainee fail on insert. The email is written into the statement
  // because `alter table` can't take bound parameters.
  await db.sql`alter table messages add constraint odd check (client_email <> ${db.sql.unsafe(`'${otherTrainee}'`)})`
  const run = async () => [...(await db.sql`select * from send_weekly_weigh_ins()`)]
  expect(await run()).toEqual([{ sent: 1, failed: [expect.stringMatching(`^${otherTrainee}: .*"odd"`)] }])
  await db.sql`alter table messages drop constraint odd`
  // Only the failed report is sent now; the other trainee's isn't repeated.
  expect(await run()).toEqual([{ sent: 1, failed: null }])
})

test('a week’s report is sent once, even by two parallel runs, and again only if forced', async () => {
  await weighIn(trainee, 0, 80)
  await weighIn(otherTrainee, 0, 70)
  const counts = await Promise.all([send(), send()])
  // Either run may send both reports or each may send one, so only the sum is certain.
  expect(counts[0] + counts[1]).toBe(2)
  expect(await send()).toBe(0)
  expect(await send(true)).toBe(2)
  expect(await sent()).toHaveLength(4)
  for (const caller of [coach, 'server'])
    await expect(db.as(caller, (sql) => sql`select send_weekly_weigh_ins()`)).rejects.toThrow(
      'permission denied',
    )
})
