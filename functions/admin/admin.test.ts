/** Tests who may manage whose sign-in account, over HTTP as the panels do. */
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { hashPassword } from '../../backend/identity/passwords.ts'
import { type TestDatabase, testDatabase } from '../../tests/database.ts'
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
import { type TestServer, testServer } from '../../tests/server.ts'

/**
 * The password that `addAccount` stores for each person. After a refused request, `opens(email,
 * OLD)` shows that the account still exists, under the same address and with the same password.
 */
const OLD = 'old password'
const NEW = 'new password'
/**
 * The caller manages accounts in general, but `account_right` gives them `none` for this one.
 * Compare `FORBIDDEN`, which `mustManage` throws before it looks at the target account.
 */
const NOT_YOURS = { status: 403, body: { error: 'המתאמן אינו שייך אליך' } }
/**
 * Matches only the start of the message, which `REFUSED` gives for both `closed` and `first`.
 */
const IS_COACHS = {
  status: 403,
  body: { error: expect.stringContaining('החשבון הזה פותח גם עבודה של מאמן') },
}
const FORBIDDEN = { status: 403, body: { error: 'forbidden' } }
const BAD_INPUT = { status: 400, body: { error: 'bad input' } }
/**
 * The handler throws this text itself only when somebody other than the admin asks for the brand
 * coach's address. For other taken addresses it has to come out of the database call.
 */
const TAKEN = { status: 400, body: { error: 'הכתובת החדשה כבר קיימת במערכת' } }
const OK = { status: 200, body: { ok: true } }

let db: TestDatabase
let server: TestServer
/**
 * Computed once and shared by the accounts of all tests, so the reset before each test doesn't
 * have to hash again.
 */
let hash: string

beforeAll(async () => {
  db = await testDatabase()
  server = await testServer(db.url)
  hash = await hashPassword(OLD)
})
// Order matters: the tables are emptied first, then people get their rows, then their sign-in
// accounts. `cascade` also empties tables with foreign keys to these. Truncating removes rows
// only, so a test that changes a table's definition must undo that itself.
beforeEach(async () => {
  await db.sql`truncate coaches, clients, coach_deputies, client_deputies, studio_coaches, identity.accounts cascade`
  await addPeople(db)
  for (const email of [owner, coach, trainee, otherCoach, otherTrainee, deputy, studioCoach])
    await addAccount(email)
})
afterAll(async () => {
  // `server` is still undefined if the setup failed before it started, hence the `?.`. It stops
  // before the database that it uses is closed.
  await server?.stop()
  await db.close()
})

const addAccount = (email: string) =>
  db.sql`insert into identity.accounts (email, password_hash, lender) values (${email}, ${hash}, 'platform')`

/**
 * `who` is the signed-in caller; the account to be changed is named in the body. The answer is
 * compared whole, as `{ status, body }`.
 */
const admin = (who: string, body: unknown) => server.post(who, '/functions/v1/admin', body)
const setPassword = (who: string, email: string, password = NEW) =>
  admin(who, { action: 'set_password', email, password })
const rename = (who: string, old_email: string, new_email: string) =>
  admin(who, { action: 'rename_email', old_email, new_email })
const remove = (who: string, email: string) => admin(who, { action: 'delete_account', email })

/**
 * Signs in afresh, as a guest. False can mean a wrong password or an address without an account,
 * so after a rename the old address gives false even with the right password.
 */
const opens = async (email: string, password: string) =>
  (await server.as('guest').auth.signIn(email, password)).error === null

/** Rows that a senior coach can write on their own: a trainee's and a deputy's. */
const claimAsTrainee = (senior: string, email: string) =>
  db.as(
    senior,
    (sql) => sql`insert into clients (email, coach_email, coaching_start, coaching_end)
    values (${email}, ${senior}, '2026-01-01', '2027-01-01')`,
  )
/**
 * The deputy takes no part in this: the row is written in the senior's name alone. Tests use it to
 * show what such a one-sided claim does not allow.
 */
const claimAsDeputy = (senior: string, email: string) =>
  db.as(
    senior,
    (sql) => sql`insert into coach_deputies (senior_email, deputy_email) values (${senior}, ${email})`,
  )

test('each refusal has its status and message', async () => {
  // Uses a bare `fetch`, so that a case can send a missing or damaged token and a body that isn't
  // JSON. Returns status and body as one string, such as `401 {"error":"no auth"}`.
  const ask = async (headers: Record<string, string>, body: string, method = 'POST') => {
    const answer = await fetch(`${server.url}/functions/v1/admin`, {
      method,
      headers,
      body: method === 'OPTIONS' ? undefined : body,
    })
    // Checked for refusals too: without these headers a browser would hide the answer, and so the
    // error message, from a page on another origin.
    expect(answer.headers.get('access-control-allow-origin')).toBe('*')
    expect(answer.headers.get('access-control-allow-headers')).toBe(
      'authorization, x-client-info, apikey, content-type',
    )
    expect(answer.headers.get('access-control-allow-methods')).toBe('POST, OPTIONS')
    return `${answer.status} ${await answer.text()}`
  }
  const signedIn = { authorization: `Bearer ${await server.tokenOf(coach)}` }
  // The token must be fetched while the account exists. Deleting the account afterwards leaves a
  // well-formed token whose owner is gone.
  const gone = { authorization: `Bearer ${await server.tokenOf('gone@example.test')}` }
  await db.sql`delete from identity.accounts where email = 'gone@example.test'`
  // Comes from the `default` branch of the handler's switch, so getting this answer proves that
  // the token was accepted.
  const unknown = '400 {"error":"unknown action"}'
  const cases: [string, Record<string, string>, string, string][] = [
    ['no token', {}, '{}', '401 {"error":"no auth"}'],
    ['an empty token', { authorization: 'Bearer ' }, '{}', '401 {"error":"no auth"}'],
    ['a page without a session', { authorization: 'Bearer undefined' }, '{}', '401 {"error":"unauthorized"}'],
    [
      'an altered token',
      { authorization: `${signedIn.authorization}x` },
      '{}',
      '401 {"error":"unauthorized"}',
    ],
    ['a deleted account', gone, '{}', '401 {"error":"unauthorized"}'],
    [
      'the server key, which belongs to nobody',
      { authorization: `Bearer ${server.settings.serverKey}` },
      '{}',
      '401 {"error":"unauthorized"}',
    ],
    ['an unknown action', signedIn, '{"action":"promote"}', unknown],
    ['"Bearer" in lower case', { authorization: `bearer   ${await server.tokenOf(coach)}` }, '{}', unknown],
    ['a token without "Bearer"', { authorization: await server.tokenOf(coach) }, 'null', unknown],
    ['invalid JSON', signedIn, 'action', expect.stringMatching(/^500 {"error":".*JSON/)],
  ]
  for (const [name, headers, body, answer] of cases) {
    // The name is compared along with the answer only so that a failure shows which case it was.
    expect([name, await ask(headers, body)]).toEqual([name, answer])
  }
  // A browser sends its preflight request without a token, so this must succeed where a POST
  // without one gets 401.
  expect(await ask({}, '', 'OPTIONS')).toBe('200 ok')

  // The deputy's password is long enough and the address is valid, so these refusals come from
  // `mustManage`. The coach passes that check and fails on the input: five characters are too few,
  // and an address of one space counts as empty.
  expect(await setPassword(deputy, trainee)).toEqual(FORBIDDEN)
  expect(await setPassword(coach, trainee, '12345')).toEqual(BAD_INPUT)
  expect(await rename(coach, trainee, ' ')).toEqual(BAD_INPUT)
  expect(await rename(deputy, trainee, 'new@example.test')).toEqual(FORBIDDEN)
  expect(await remove(coach, '')).toEqual(BAD_INPUT)
  expect(await remove(deputy, trainee)).toEqual(FORBIDDEN)
})

describe('setting a password', () => {
  test('works for the trainee’s own coach and for the owner', async () => {
    expect(await setPassword(otherCoach, trainee)).toEqual(NOT_YOURS)
    expect(await opens(trainee, OLD)).toBe(true)
    // The space and the capitals must be gone before rights are checked and the account is looked
    // up, or this would name nobody.
    expect(await setPassword(coach, ` ${trainee.toUpperCase()}`)).toEqual(OK)
    expect(await setPassword(owner, coach)).toEqual(OK)
    expect([await opens(trainee, NEW), await opens(coach, NEW)]).toEqual([true, true])
  })

  test('creates an account for a trainee or deputy who has none', async () => {
    // Removes the accounts but leaves the rows that tie both people to the coach, so `setPassword`
    // finds no account and takes the `create` path.
    await db.sql`delete from identity.accounts where email in ${db.sql([trainee, deputy])}`
    expect(await setPassword(coach, trainee)).toEqual(OK)
    expect(await setPassword(coach, deputy, 'its answer got lost')).toEqual(OK)
    // The account now exists but nobody has signed in with it, so `is_used` is still false and the
    // right `first` is enough to set the password again.
    expect(await setPassword(coach, deputy)).toEqual(OK)
    // More than a check: signing in as the deputy marks the account as used, which is why the next
    // request is refused.
    expect([await opens(trainee, NEW), await opens(deputy, NEW)]).toEqual([true, true])
    expect(await setPassword(coach, deputy, OLD)).toEqual(IS_COACHS) // from now on the password is the deputy's own
  })

  test('creates no account for an inactive deputy, or for one who also belongs to somebody else', async () => {
    await db.sql`delete from identity.accounts where email in ${db.sql([deputy, studioCoach, otherTrainee])}`
    // Must run before the claims below, because it has no `where` and would switch those off as
    // well.
    await db.sql`update coach_deputies set active = false`
    expect(await setPassword(coach, deputy)).toEqual(NOT_YOURS)
    for (const email of [deputy, studioCoach, otherTrainee]) {
      await claimAsDeputy(otherCoach, email)
      // `otherTrainee` really is this coach's trainee, so no refusal is expected here. The
      // conflict is tried from the other side below, where `coach` claims him as a deputy.
      if (email !== otherTrainee) expect(await setPassword(otherCoach, email)).toEqual(NOT_YOURS)
    }
    await claimAsDeputy(coach, otherTrainee)
    expect(await setPassword(coach, otherTrainee)).toEqual(NOT_YOURS)
    expect(
      await db.sql`select email from identity.accounts where email in ${db.sql([deputy, studioCoach, otherTrainee])}`,
    ).toHaveLength(0)
  })
})

test('a row that a senior coach wrote gives them no access to anybody’s account', async () => {
  const appointed = 'appointed@example.test' // a deputy who has not opened their panel yet
  await claimAsDeputy(coach, appointed)
  await addAccount(appointed)
  const victims = [owner, coach, deputy, appointed]
  for (const victim of victims) {
    await claimAsTrainee(otherCoach, victim)
    await claimAsDeputy(otherCoach, victim)
    // Only the status is compared, since the message depends on which right the database reports
    // for each victim.
    expect((await setPassword(otherCoach, victim)).status).toBe(403)
    expect((await rename(otherCoach, victim, 'mine@example.test')).status).toBe(403)
    expect((await remove(otherCoach, victim)).status).toBe(403)
    const names = { p_old: victim, p_new: 'mine@example.test' }
    // Calls the database function directly, past the checks in the handler, so the database has to
    // refuse by itself.
    expect((await server.as(otherCoach).rpc('rename_client_email', names)).error, victim).not.toBeNull()
    expect([victim, await opens(victim, OLD)]).toEqual([victim, true])
  }
  // A coach row moved to the new address would drop out of this list and lower the count.
  expect(await db.sql`select from coaches where email in ${db.sql(victims)}`).toHaveLength(2)
})

test('appointing somebody who has not agreed changes nothing about their account', async () => {
  await claimAsDeputy(otherCoach, trainee)
  // The result is not checked. Whatever it is, the trainee's own coach and the trainee must keep
  // their rights below.
  await server.as(otherCoach).rpc('activate_deputy_coach', { p_email: trainee })
  expect(await setPassword(coach, trainee)).toEqual(OK)
  expect(await rename(coach, trainee, 'fresh@example.test')).toEqual(OK)
  expect(await rename(coach, 'fresh@example.test', trainee)).toEqual(OK)
  expect((await remove(trainee, trainee)).status).toBe(200)
})

describe('changing an address', () => {
  const fresh = 'fresh@example.test'

  test('moves a trainee’s rows with the account, and a page that then asks to move the rows gets no error', async () => {
    const sb = server.as(coach)
    expect(await rename(coach, trainee, fresh)).toEqual(OK)
    expect([await opens(trainee, OLD), await opens(fresh, OLD)]).toEqual([false, true])
    expect(await rename(otherCoach, fresh, trainee)).toEqual(NOT_YOURS)
    // The handler has already moved the rows, so `p_old` no longer names anybody. A repeated move
    // must still count as done.
    expect((await sb.rpc('rename_client_email', { p_old: trainee, p_new: fresh })).error).toBeNull()
    expect((await sb.from('clients').select('name').eq('email', fresh).one()).data).toEqual({
      name: 'דנה מזרחי',
    })
    expect(await rename(coach, fresh, trainee)).toEqual(OK)
    expect(await opens(trainee, OLD)).toBe(true)
  })

  test('moves everything a coach has, for the coach and for the owner, or fails as a whole', async () => {
    expect(await rename(coach, coach, fresh)).toEqual(OK)
    expect(await opens(fresh, OLD)).toBe(true)
    expect(await db.sql`select coach_email from clients where email = ${trainee}`).toEqual([
      { coach_email: fresh },
    ])
    expect(await rename(owner, fresh, coach)).toEqual(OK)
    // Clears the end of every session, before the coach calls again under the address they got
    // back.
    await db.sql`update identity.sessions set ends_at = null`

    // Makes the move fail at the trainees' rows, to show that the account doesn't move without
    // them. Existing rows must satisfy the constraint as well, so the coach needs the old address
    // back first. The address is inserted as text because `alter table` takes no query parameters.
    await db.sql`alter table clients add constraint no_move check (coach_email <> ${db.sql.unsafe(`'${fresh}'`)})`
    expect((await rename(coach, coach, fresh)).status).toBe(400)
    expect(await opens(coach, OLD)).toBe(true)
    await db.sql`alter table clients drop constraint no_move`
  })

  test('stores a coach’s new name and phone with it, or none of them', async () => {
    // Looks under both addresses, so comparing with a one-row list also proves that no second row
    // was left behind or created.
    const person = () =>
      db.sql`select email, name, phone from coaches where email in ${db.sql([coach, fresh])}`
    const [before] = await person()
    const move = (details: object) =>
      admin(coach, { action: 'rename_email', old_email: coach, new_email: fresh, ...details })
    expect((await move({ name: 'א'.repeat(400) })).status).toBe(400)
    // The name is too long to store, and the address must stay too: the move and the update run in
    // one transaction.
    expect(await person()).toEqual([before])
    expect(await move({ name: 'רוני לביא' })).toEqual(OK)
    // The request had no phone, so the stored one must survive.
    expect(await person()).toEqual([{ ...before, email: fresh, name: 'רוני לביא' }])

    // After a lost answer, the next press may bring another name, from a page that still knows the old address.
    for (const [who, name] of [
      [fresh, 'רוני'],
      [owner, 'רוני ל.'],
    ] as const) {
      // The old address is unknown by now and the new one is a coach's, so `isMoved` is true in
      // `renameEmail` and rights are checked against `fresh`: the first caller's own address, and
      // one that the owner controls.
      const again = { action: 'rename_email', old_email: coach, new_email: fresh, name }
      expect(await admin(who, again)).toEqual(OK)
      expect(await person()).toEqual([{ ...before, email: fresh, name }])
    }
    for (const old_email of [coach, trainee, 'nobody@example.test'])
      for (const new_email of [fresh, otherCoach]) {
        // When an unknown old address is paired with `otherCoach`, `renameEmail` takes it for a
        // repeat of the caller's own move. That must not store the name either.
        const foreign = { action: 'rename_email', old_email, new_email, name: 'זר' }
        expect((await admin(otherCoach, foreign)).status, `${old_email} ${new_email}`).toBeGreaterThan(399)
      }
    expect(await db.sql`select from coaches where name = 'זר'`).toHaveLength(0)
    expect(await rename(owner, fresh, coach)).toEqual(OK)
  })

  test('is open to regular coaches and trainees for their own account', async () => {
    // A deputy can't manage accounts, as `FORBIDDEN` shows above, but `renameEmail` skips
    // `mustManage` for the caller's own address.
    expect(await rename(deputy, deputy, fresh)).toEqual(OK)
    expect(await rename(otherTrainee, otherTrainee, 'own@example.test')).toEqual(OK)
    expect(await db.sql`select email from clients where coach_email = ${otherCoach}`).toEqual([
      { email: 'own@example.test' },
    ])
    // An address that nobody has is neither known nor moved, so the handler answers ok without
    // calling a rename function.
    expect(await rename(owner, 'nobody@example.test', 'still-nobody@example.test')).toEqual(OK)
    expect(await db.sql`select from identity.accounts where email like '%nobody%'`).toHaveLength(0)
  })

  test('is refused to a coach waiting for approval, even if they train here', async () => {
    // The person is now both a trainee and a pending coach. `isLetIn` looks at the pending role
    // first, so being a trainee doesn't help.
    await db.sql`insert into coaches (email, role) values (${otherTrainee}, 'pending')`
    expect((await rename(otherTrainee, otherTrainee, fresh)).status).toBe(403)
    expect(await opens(otherTrainee, OLD)).toBe(true)
  })

  test('refuses an address that already belongs to somebody', async () => {
    // Leaves only the two accounts that will be renamed, so the other addresses must count as
    // taken because of their rows alone.
    await db.sql`delete from identity.accounts where email <> ${otherCoach} and email <> ${otherTrainee}`
    await claimAsDeputy(coach, 'appointed@example.test')
    for (const email of [owner, coach, trainee, deputy, 'appointed@example.test']) {
      // Tries both database functions: a coach's own move goes through `rename_coach_email`, the
      // trainee's through `rename_client_email`.
      expect([email, await rename(otherCoach, otherCoach, email)]).toEqual([email, TAKEN])
      expect([email, await rename(otherCoach, otherTrainee, email)]).toEqual([email, TAKEN])
    }
    // Rights are checked before the new address is, so the answer doesn't reveal that it is
    // registered.
    expect(await rename(otherCoach, 'nobody@example.test', trainee)).toEqual(NOT_YOURS)
    expect(await opens(otherCoach, OLD)).toBe(true)
  })
})

describe('deleting an account', () => {
  test('deletes its rows and files, and nobody else’s', async () => {
    const store = async (who: string, bucket: string, path: string) =>
      expect(
        (
          await server
            .as(who)
            .storage(bucket)
            .upload(path, new Blob(['x']), { contentType: 'image/png' })
        ).error,
      ).toBeNull()
    await store(trainee, 'body-photos', `${trainee}/1_0.png`)
    // Uploaded by the coach but kept in the trainee's folder, so it must go with the trainee. The
    // coach's own message file below must stay.
    await store(coach, 'body-photos', `${trainee}/2_0.png`)
    await store(trainee, 'client-files', `messages/${trainee}/1_a.png`)
    await store(coach, 'client-files', `messages/${coach}/1_b.png`)
    await store(otherTrainee, 'body-photos', `${otherTrainee}/1_0.png`)
    await db.sql`insert into push_tokens (user_email, onesignal_player_id) values (${trainee}, 'phone')`

    // Trainees can't manage accounts, so this works only if the address is normalised before it is
    // compared with the caller's.
    expect(await remove(trainee, ` ${trainee.toUpperCase()} `)).toEqual({
      status: 200,
      body: { ok: true, deleted: { clients: 1, client_deputies: 1, push_tokens: 1 } },
    })
    expect(await opens(trainee, OLD)).toBe(false)
    // Two of the five files remain. The paths of the deleted ones all contain the trainee's
    // address, whoever uploaded them.
    expect((await db.sql`select path from storage.files order by path`).map(({ path }) => path)).toEqual([
      `messages/${coach}/1_b.png`,
      `${otherTrainee}/1_0.png`,
    ])
  })

  test('is refused for coaches, and for trainees of another coach', async () => {
    // `deleteAccount` checks this after the caller's rights, so even the owner and the coach
    // themselves, who pass that check, are refused.
    const isCoach = { status: 400, body: { error: 'coach accounts must be removed by an admin' } }
    expect(await remove(owner, coach)).toEqual(isCoach)
    expect(await remove(coach, coach)).toEqual(isCoach)
    expect(await remove(coach, otherTrainee)).toEqual(NOT_YOURS)
    expect([await opens(coach, OLD), await opens(otherTrainee, OLD)]).toEqual([true, true])
    // The same coach may delete their own trainee, so the refusal before it depends on whose
    // trainee it is.
    expect((await remove(coach, trainee)).status).toBe(200)
  })
})
