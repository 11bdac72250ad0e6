/*
 * Drives the studio-coach function over HTTP against a real database and checks who may create a
 * studio's coach, remove one or set one's password. Before each test the tables are emptied and
 * filled with the same people, seven of whom get an account that opens with OLD. Helpers send one
 * action as a given person, and `opens` then signs in, so a test proves what happened to the
 * password and doesn't rely on the answer alone. The expected answers are whole status and body
 * pairs, which makes an unexpected extra field fail too.
 */
import { afterAll, beforeEach, expect, test } from 'vitest'
import { hashPassword } from '../../backend/identity/passwords.ts'
import { smallWorld } from '../../tests/database.ts'
import {
  addPeople,
  coach,
  deputy,
  otherCoach,
  otherTrainee,
  owner,
  studioCoach,
  trainee,
} from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())

const OLD = 'old password'
const NEW = 'new password'
/**
 * Hashed once for the whole run: all seven accounts share it, and only passwords that the function
 * stores differ from it.
 */
const hash = await hashPassword(OLD)
const fresh = 'fresh@example.test'

beforeEach(async () => {
  await db.sql`truncate coaches, clients, coach_deputies, client_deputies, studio_coaches, identity.accounts cascade`
  await db.sql`truncate private.seniors, private.former_coaches`
  await addPeople(db)
  // `fresh` is left out on purpose of the list: in each test it starts as an address that nobody
  // has registered.
  for (const email of [owner, coach, trainee, otherCoach, otherTrainee, deputy, studioCoach])
    await db.sql`insert into identity.accounts (email, password_hash) values (${email}, ${hash})`
})

/**
 * `body` is unknown so that a test can also send something that is no object, such as null.
 */
const ask = (who: string, body: unknown) => server.post(who, '/functions/v1/studio-coach', body)
/**
 * `more` is spread last, so it can replace the default password, as the tests for a short or
 * second password do.
 */
const create = (email: string, more: object = {}, who = coach) =>
  ask(who, { action: 'create', email, name: 'נועה גל', password: NEW, ...more })
const setPassword = (who: string, email: string, password = NEW) =>
  ask(who, { action: 'set_password', email, password })
const remove = (who: string, email: string) => ask(who, { action: 'remove', email })
const opens = async (email: string, password: string) =>
  (await server.as('guest').auth.signIn(email, password)).error === null

const OK = { status: 200, body: { ok: true } }
const refused = (status: number, error: unknown) => ({ status, body: { error } })
const FORBIDDEN = refused(403, 'forbidden')
const IS_SHARED = refused(403, expect.stringContaining('מנהל המערכת'))
const TAKEN = refused(400, expect.stringContaining('המייל הזה כבר רשום במערכת.'))

test('a new coach signs in with the password the owner chose, and works in that studio alone', async () => {
  // Sent in capitals with a space on both sides, but looked up below as `fresh`, so the address
  // has to be trimmed and lowercased before it is stored.
  expect(await create(` ${fresh.toUpperCase()} `)).toEqual(OK)
  expect(await opens(fresh, NEW)).toBe(true)
  expect(await db.sql`select name, role from coaches where email = ${fresh}`).toEqual([
    { name: 'נועה גל', role: 'regular' },
  ])
  expect(
    await db.sql`select studio_owner_email, status from studio_coaches where coach_email = ${fresh}`,
  ).toEqual([{ studio_owner_email: coach, status: 'active' }])
  // A second creation must not work as a password reset: the next line signs in with the first
  // password.
  expect(await create(fresh, { password: 'another one' })).toEqual(TAKEN)
  expect(await opens(fresh, NEW)).toBe(true)

  expect(await setPassword(coach, fresh, 'another one')).toEqual(OK)
  expect(await opens(fresh, 'another one')).toBe(true)
  // Removal ends only the tie to the studio. The account still opens, the owner has lost the right
  // to act on it, and the address stays taken.
  expect(await remove(coach, fresh)).toEqual(OK)
  expect(await opens(fresh, 'another one')).toBe(true)
  expect(await remove(coach, fresh)).toEqual(FORBIDDEN)
  expect(await create(fresh)).toEqual(TAKEN)
})

test('a coach is created completely or not at all, and a failed request can be repeated', async () => {
  // Adds up the coach, the tie to the studio and the account: 3 would be a complete coach, and 0
  // means that nothing was left behind.
  const count = async () =>
    (
      await db.sql`select (select count(*)::int from coaches where email = ${fresh})
      + (select count(*)::int from studio_coaches where coach_email = ${fresh})
      + (select count(*)::int from identity.accounts where email = ${fresh}) as rows`
    )[0]!.rows
  // Makes only the tie to the studio fail, and only for `fresh`. A count of 0 then shows that the
  // other two rows didn't survive without it.
  await db.sql`alter table studio_coaches add constraint broken check (coach_email <> 'fresh@example.test')`
  expect((await create(fresh)).status).toBe(400)
  expect(await count()).toBe(0)
  await db.sql`alter table studio_coaches drop constraint broken`

  // Allows an account without a password, so creation fails just where the hash is stored. What
  // the failed request leaves must not make the repeated one answer TAKEN.
  await db.sql`alter table identity.accounts add constraint broken check (email <> 'fresh@example.test' or password_hash is null)`
  expect((await create(fresh)).status).toBeGreaterThanOrEqual(400)
  await db.sql`alter table identity.accounts drop constraint broken`
  expect(await create(fresh)).toEqual(OK)
  expect(await opens(fresh, NEW)).toBe(true)
})

test('nobody who is already registered becomes a studio’s coach, and each refusal has its message', async () => {
  for (const email of [owner, trainee, otherTrainee, otherCoach, deputy, studioCoach]) {
    // The address is part of both sides, so that a failure in the loop says whose it was.
    expect([email, await create(email)]).toEqual([email, TAKEN])
    expect(await opens(email, OLD)).toBe(true)
  }
  expect(await create('nobody')).toEqual(refused(400, 'מייל לא תקין'))
  // Five characters, one below the minimum.
  expect(await create(fresh, { password: '12345' })).toEqual(refused(400, 'סיסמה חייבת 6 תווים לפחות'))
  expect(await create(coach)).toEqual(refused(400, 'אתה כבר בעל הסטודיו'))
  expect(await ask(coach, { action: 'promote' })).toEqual(refused(400, 'unknown action'))
  expect(await ask(coach, null)).toEqual(refused(400, 'unknown action'))
  for (const who of [otherCoach, studioCoach, trainee])
    expect(await create(fresh, {}, who)).toEqual(refused(403, 'forbidden — studio owners only'))
})

test('a studio’s owner sets the password of a coach who belongs to nobody else', async () => {
  expect(await setPassword(coach, studioCoach)).toEqual(OK)
  expect(await opens(studioCoach, NEW)).toBe(true)
  // Nobody else's password, and the platform's owner has no coaches here either.
  for (const email of [trainee, otherCoach, deputy, owner])
    expect(await setPassword(coach, email)).toEqual(FORBIDDEN)
  expect(await setPassword(owner, studioCoach)).toEqual(FORBIDDEN)

  // Even if a studio's owner got hold of such rows, they would open nobody's account.
  const rows = [owner, otherCoach, otherTrainee].map((coach_email) => ({
    studio_owner_email: coach,
    coach_email,
  }))
  // With these rows the three do count as coaches of this studio, so the refusal changes from
  // FORBIDDEN to IS_SHARED: it now rests on who they are elsewhere.
  await db.sql`insert into studio_coaches ${db.sql(rows)}`
  for (const { coach_email } of rows) {
    expect([coach_email, await setPassword(coach, coach_email)]).toEqual([coach_email, IS_SHARED])
    expect(await opens(coach_email, OLD)).toBe(true)
  }
  // The same coach was accepted at the start of this test, so the role alone causes the refusal.
  await db.sql`update coaches set role = 'senior' where email = ${studioCoach}`
  expect(await setPassword(coach, studioCoach)).toEqual(IS_SHARED)

  expect(await create(fresh)).toEqual(OK)
  // A second studio is enough: the password would open the coach's work there as well.
  await db.sql`insert into studio_coaches (studio_owner_email, coach_email) values (${otherCoach}, ${fresh})`
  expect(await setPassword(coach, fresh)).toEqual(IS_SHARED)
})
