/**
 * An email address belongs to the person who reads its mail. Each of these attacks once worked: somebody else had an
 * account under an address before its owner first signed in. The last tests check that the protection doesn't sign out
 * coaches and trainees during normal use.
 */
import { afterAll, beforeEach, describe, expect, test } from 'vitest'
import { smallWorld } from '../../tests/database.ts'
import { addPeople, coach, deputy, otherCoach, owner, studioCoach, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'
import { standIns } from '../outside/stand-ins.ts'

/**
 * The database and the server are shared by all tests below, so each test relies on the reset in
 * `beforeEach` and none may run alongside another.
 */
const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())

// With `cascade`, Postgres also empties the tables that refer to these by foreign key. A test that
// fills a table beyond that reach has to clear it itself. The people are added only afterwards, or
// they would be wiped too.
beforeEach(async () => {
  await db.sql`truncate coaches, clients, coach_deputies, client_deputies, studio_coaches, signed_documents,
    private.seniors, private.former_coaches, identity.accounts, identity.links, identity.tries cascade`
  await addPeople(db)
})

const PASSWORD = 'סיסמה-של-פעם'
const her = 'her@example.test'
/**
 * Spans decades, so that coaching counts as current on the day the tests run.
 */
const period = { coaching_start: '2026-01-01', coaching_end: '2099-01-01' }

/** A signed-in browser or phone. */
class Device {
  /**
   * Keeps only the renewal token. `email` is the address at sign-in and doesn't follow a later
   * rename.
   */
  constructor(
    private readonly renewal: string,
    readonly email: string,
  ) {}
  /**
   * Renews before every request instead of keeping an access token, so each call also tests
   * whether the session still exists. For a session that has ended, the status is that of the
   * refused renewal, and `path` is never requested.
   */
  async ask(path: string, body: object) {
    const renewed = await post('/auth/v1/renew', { renewal_token: this.renewal })
    if (renewed.status !== 200) return { status: renewed.status, body: null }
    return post(path, body, renewed.body.access_token)
  }
  /**
   * Needs both the renewal and an ordinary read to succeed. Only the status counts, so a person
   * who sees no rows is still signed in.
   */
  async isSignedIn() {
    return (await this.ask('/rest/v1/clients/select', {})).status === 200
  }
  rpc(name: string, args: object = {}) {
    return this.ask(`/rest/v1/rpc/${name}`, args)
  }
  admin(work: object) {
    return this.ask('/functions/v1/admin', work)
  }
  /**
   * After a rename, `this.email` is still the old address, so a further rename from the same
   * device must pass `old_email`.
   */
  rename(new_email: string, old_email = this.email) {
    return this.admin({ action: 'rename_email', old_email, new_email })
  }
}

/**
 * Sends either the caller's token or the publishable key, never both. Without a token, the request
 * comes from a visitor who isn't signed in.
 */
async function post(path: string, body: object, token?: string) {
  const headers: Record<string, string> = { 'content-type': 'application/json' }
  if (token) headers.authorization = `Bearer ${token}`
  else headers.apikey = server.settings.publishableKey
  const answer = await fetch(server.url + path, { method: 'POST', headers, body: JSON.stringify(body) })
  // `JSON.parse` throws on an empty string, so an empty answer becomes null.
  const text = await answer.text()
  return { status: answer.status, body: text ? JSON.parse(text) : null }
}

/**
 * Signs in as the reader of the mailbox: requests a link, takes the secret from the newest mail
 * and uses it up. It creates a missing account and runs `identity.receive_owner`, so calling it
 * can end other people's access. Calls must not overlap, because `at(-1)` would pick up the other
 * one's mail.
 */
async function byMail(email: string): Promise<Device> {
  expect((await post('/auth/v1/link', { email, return_to: `${server.url}/login/` })).status).toBe(200)
  const { html } = standIns(server.settings).mail.sent.at(-1)!.body as { html: string }
  const arrived = await post('/auth/v1/arrive', { token: /#sb-link=([\w-]+)/.exec(html)![1]! })
  return new Device(arrived.body.renewal_token, email)
}

/**
 * Returns null for any refusal, so that a test can state that a password no longer opens the
 * account.
 */
async function byPassword(email: string, password = PASSWORD): Promise<Device | null> {
  const { status, body } = await post('/auth/v1/sign-in', { email, password })
  return status === 200 ? new Device(body.renewal_token, email) : null
}

/**
 * Acts as `who` and returns only the status. It sets the same password that `byPassword` tries by
 * default.
 */
const setPassword = async (who: string, email: string) =>
  (await server.post(who, '/functions/v1/admin', { action: 'set_password', email, password: PASSWORD }))
    .status
/**
 * Inserts as the coach `who`, whereas `db.sql` writes without acting as a person. The last tests
 * rely on that difference.
 */
const add = (who: string, email: string) =>
  db.as(who, (sql) => sql`insert into clients ${sql({ email, coach_email: who, ...period })}`)

describe('a stranger', () => {
  test('can not take an address before its owner signs in, nor learn whether it is registered', async () => {
    const stranger = await byMail('stranger@example.test')
    // `her` has no account yet and `trainee` is registered. The answers must match in body as well
    // as status, or the difference would tell a stranger which addresses are known.
    const answers = [await stranger.rename(her), await stranger.rename(trainee)]
    expect(answers.map(({ status }) => status)).toEqual([403, 403])
    expect(answers[0]).toEqual(answers[1])
    // Requesting the self-serve track doesn't help, nor does signing up as a coach who still needs approval.
    const request = { p_name: 'x', p_email: stranger.email, p_phone: null, p_waiver_version: 'v1' }
    expect((await post('/rest/v1/rpc/request_freelancer', request)).status).toBe(200)
    expect((await stranger.rename(her)).status).toBe(403)
    const coaching = await byMail('would-be-coach@example.test')
    await coaching.ask('/rest/v1/coaches/insert', { rows: [{ email: coaching.email, role: 'pending' }] })
    // Reads the stored row to prove that the sign-up took effect, so that the refusal below
    // concerns a real pending coach.
    expect(await db.sql`select role from coaches where email = ${coaching.email}`).toEqual([
      { role: 'pending' },
    ])
    expect((await coaching.rename(her)).status).toBe(403)
  })

  test('who had moved to an address is signed out when its owner signs in by a mailed link, and gets no notices', async () => {
    const stranger = await byMail('stranger@example.test')
    // Moves the account directly in the database, since the route refuses a stranger this rename,
    // as the previous test shows.
    await db.sql`select identity.move('stranger@example.test', ${her}, true)`
    const row = { user_email: her, onesignal_player_id: 'phone' }
    expect((await stranger.ask('/rest/v1/push_tokens/insert', { rows: [row] })).status).toBeLessThan(300)
    // Lists the phones that would be notified for this address. The stranger's phone is there
    // before the owner arrives and must be gone afterwards.
    const devices = () => db.as('server', (sql) => sql`select devices_of(${[her]}) as id`)
    expect(await devices()).toEqual([{ id: 'phone' }])
    const she = await byMail(her)
    expect([await stranger.isSignedIn(), await she.isSignedIn()]).toEqual([false, true])
    expect(await devices()).toEqual([])
  })
})

describe('a password that somebody else has set', () => {
  test('serves somebody who reads no mail, also when they change coach', async () => {
    expect(await setPassword(coach, trainee)).toBe(200)
    const phone = (await byPassword(trainee))!
    // This message from the time with the first coach is the yardstick below: a session from the
    // next coach's password sees 0 messages, one from a mailed link sees 1.
    await db.sql`insert into messages ${db.sql({ coach_email: coach, client_email: trainee, sender_email: trainee, content: 'סוד' })}`
    await db.as(coach, (sql) => sql`delete from clients where email = ${trainee}`)
    await add(otherCoach, trainee)
    // Being added by a new coach changes nothing yet: that coach can't replace the password, and
    // the phone stays signed in until the trainee agrees.
    expect([await setPassword(otherCoach, trainee), await phone.isSignedIn()]).toEqual([403, true])
    expect((await phone.rpc('coach_who_asks')).body).toEqual([
      { email: otherCoach, name: 'מיכל אברהם', phone: null, ends_key: true },
    ])
    expect((await phone.rpc('answer_coach', { p_coach: otherCoach, p_agrees: true })).body).toBe('agreed')
    // Agreeing ends what `ends_key` announced: the phone's session and the old password. The
    // correct password is then refused with a code of its own.
    expect(await phone.isSignedIn()).toBe(false)
    const again = await post('/auth/v1/sign-in', { email: trainee, password: PASSWORD })
    expect(again).toMatchObject({ status: 403, body: { code: 'borrowed_password' } })

    // The same call got 403 before the trainee agreed.
    expect(await setPassword(otherCoach, trainee)).toBe(200)
    const next = (await byPassword(trainee))!
    expect((await next.ask('/rest/v1/messages/select', {})).body).toEqual([])
    // The new coach, who knows the password, can neither move nor delete what belongs to the time before.
    const works = [
      { action: 'delete_account', email: trainee },
      { action: 'rename_email', old_email: trainee, new_email: her },
    ]
    // Tries each action twice: on the device that the lent password opened, and as the coach in
    // person.
    for (const work of works) {
      expect((await next.admin(work)).status).toBe(403)
      expect((await server.post(otherCoach, '/functions/v1/admin', work)).status).toBe(403)
    }
    // The mailed link proves that the address is theirs, so this session sees the old message and
    // may delete the account. It leaves the session from the current coach's password alone,
    // unlike that of the stranger above.
    const own = await byMail(trainee)
    expect((await own.ask('/rest/v1/messages/select', {})).body).toHaveLength(1)
    expect(await next.isSignedIn()).toBe(true)
    expect((await own.admin(works[0]!)).status).toBe(200)
  })

  // The coach knows the password that opened this device, so a change made there proves nothing
  // about who made it. The lender therefore stays on record.
  test('stays borrowed when the person changes it on a device that signed in with it', async () => {
    await setPassword(coach, trainee)
    const phone = (await byPassword(trainee))!
    expect((await phone.ask('/auth/v1/password', { password: 'another one' })).status).toBe(200)
    expect(await db.sql`select lender from identity.accounts where email = ${trainee}`).toEqual([
      { lender: coach },
    ])
  })

  // With both rows deleted, the former deputy is merely a trainee of `otherCoach`, and still that
  // coach may not set the password.
  test('can not be set for a former deputy of another senior coach', async () => {
    await byMail(deputy)
    await db.sql`delete from coach_deputies`
    await db.sql`delete from coaches where email = ${deputy}`
    await add(otherCoach, deputy)
    expect(await setPassword(otherCoach, deputy)).toBe(403)
  })

  // As coach and trainee in one, they could otherwise turn the owner's password into one of their
  // own. The session came from a lent password, so the panel refuses.
  test('stays borrowed when a coach who is their own trainee sets it again in the panel', async () => {
    await add(otherCoach, otherCoach)
    await setPassword(owner, otherCoach)
    const panel = (await byPassword(otherCoach))!
    const work = { action: 'set_password', email: otherCoach, password: PASSWORD }
    expect((await panel.admin(work)).status).toBe(403)
  })
})

describe('a senior coach who renames themselves to another coach’s address', () => {
  // Hands a trainee to an address, as the platform's owner. This is what an impostor would gain
  // from sitting on somebody else's address.
  const give = (to: string) =>
    db.as(owner, (sql) => sql`update clients set coach_email = ${to} where email = ${trainee}`)
  // The refusal is an error raised by the database, recognised by this part of its message.
  const wait = { message: expect.stringContaining('פעם אחת דרך קישור למייל') }

  // Both cases end with a password that opens the account, one set by the coach after a mailed
  // link and one lent by the owner. The outcome must be the same.
  test.each<[string, () => Promise<unknown>]>([
    [
      'a password proved by mail',
      async () => (await byMail(otherCoach)).ask('/auth/v1/password', { password: PASSWORD }),
    ],
    [
      'a password that the platform owner has set',
      async () => {
        await db.sql`insert into identity.accounts (email) values (${otherCoach})`
        await setPassword(owner, otherCoach)
      },
    ],
  ])('is given nothing until a mailed link is used there, with %s', async (_which, begin) => {
    await begin()
    const impostor = (await byPassword(otherCoach))!
    expect((await impostor.rename(her)).status).toBe(200)

    await expect(give(her)).rejects.toMatchObject(wait)
    const asOwner = (question: string) => db.as(owner, (sql) => sql.unsafe(`select ${question}`))
    await expect(asOwner(`grant_coach_tokens('${her}', 100)`)).rejects.toMatchObject(wait)
    await expect(asOwner(`set_coach_role('${her}', 'admin', 'senior')`)).rejects.toMatchObject(wait)
    await db.sql`insert into coach_deputies ${db.sql({ senior_email: coach, deputy_email: her })}`
    const show = () => db.as(coach, (sql) => sql`select show_to_deputy(${trainee}, ${her}, true)`)
    await expect(show()).rejects.toMatchObject(wait)
    // Switching a deputy off is allowed. It sets up the next attempt, in which the senior coach
    // switches the unproven address on again.
    await db.sql`update coach_deputies set active = false where deputy_email = ${her}`
    const switchOn = () =>
      db.as(coach, (sql) => sql`update coach_deputies set active = true where deputy_email = ${her}`)
    await expect(switchOn()).rejects.toMatchObject(wait)
    // Their own work goes on.
    await add(her, 'new@example.test')
    expect(await impostor.isSignedIn()).toBe(true)

    // The mailed link is the turning point: the three calls that were refused above now succeed,
    // while the impostor loses both session and password.
    await byMail(her)
    await switchOn()
    await show()
    await give(her)
    expect([await impostor.isSignedIn(), await byPassword(her)]).toEqual([false, null])
  })

  // Here the session came from a mailed link, so setting the password is allowed, unlike with a
  // lent one. It proves nothing about the new address, so `give` still refuses.
  test('can not get around that by setting the password as their own trainee’s coach', async () => {
    const impostor = await byMail(otherCoach)
    await add(otherCoach, otherCoach)
    await impostor.rename(her)
    const work = { action: 'set_password', email: her, password: PASSWORD }
    expect((await impostor.admin(work)).status).toBe(200)
    expect(await byPassword(her)).not.toBeNull()
    await expect(give(her)).rejects.toMatchObject(wait)

    await byMail(her)
    expect(await byPassword(her)).toBeNull()
    // From now on, a password that the platform owner sets stays.
    await setPassword(owner, her)
    await give(her)
    expect(await byPassword(her)).not.toBeNull()
  })

  test('can not take the address that gets the public site’s leads', async () => {
    const impostor = await byMail(otherCoach)
    expect((await impostor.rename(server.settings.brandCoach)).status).toBe(400)
  })
})

test('a dismissed coach who moved an account of his own to a trainee’s address doesn’t read what she shares with the next one', async () => {
  await add(coach, 'mailbox@example.test')
  const his = await byMail('mailbox@example.test')
  await his.ask('/auth/v1/password', { password: PASSWORD })
  expect((await his.rename(her)).status).toBe(200)
  await db.sql`delete from coaches where email = ${coach}`
  expect(await his.isSignedIn()).toBe(true)

  // Handing the trainee to the next coach is what ends his access. Until then he was still signed
  // in, even though the coach had been dismissed.
  await db.as(owner, (sql) => sql`update clients set coach_email = ${otherCoach} where email = ${her}`)
  expect([await his.isSignedIn(), await byPassword(her)]).toEqual([false, null])
  expect(await setPassword(otherCoach, her)).toBe(200)
  for (const she of [(await byPassword(her))!, await byMail(her)])
    expect((await she.ask('/rest/v1/clients/select', {})).body).toMatchObject([{ coach_email: otherCoach }])
  expect(await his.isSignedIn()).toBe(false)
})

describe('people at work', () => {
  test('a coach stays signed in and keeps the password after changing their address', async () => {
    const desk = await byMail(coach)
    await desk.ask('/auth/v1/password', { password: PASSWORD })
    expect((await desk.rename('fresh@example.test')).status).toBe(200)
    // Ages every session by a year to show that the rename set no time limit. `select from`
    // without columns still returns one row per match, so the length below counts sessions that
    // have an end.
    await db.sql`update identity.sessions set created_at = created_at - interval '1 year'`
    expect([await desk.isSignedIn(), !!(await byPassword('fresh@example.test'))]).toEqual([true, true])
    expect(await db.sql`select from identity.sessions where ends_at is not null`).toHaveLength(0)
  })

  test('when a coach corrects a trainee’s address, devices stay signed in for the workout, but not for another day', async () => {
    const phone = await byMail(trainee)
    const names = { p_old: trainee, p_new: her }
    expect((await server.as(coach).rpc('rename_client_email', names)).error).toBeNull()
    expect(await phone.isSignedIn()).toBe(true)
    // It may be the phone of whoever reads the mail of the wrong address.
    expect((await phone.rename('elsewhere@example.test', her)).status).toBe(403)
    expect((await phone.admin({ action: 'delete_account', email: her })).status).toBe(403)
    // Stands in for waiting. The session ends at most 12 hours after the correction, so moving the
    // end back by that much puts it in the past.
    await db.sql`update identity.sessions set ends_at = ends_at - interval '12 hours'`
    expect(await phone.isSignedIn()).toBe(false)
  })

  test('a coach’s device manages no accounts after the owner has corrected the coach’s address', async () => {
    const desk = await byMail(coach)
    const work = { action: 'rename_email', old_email: coach, new_email: her }
    expect((await server.post(owner, '/functions/v1/admin', work)).status).toBe(200)
    const take = { p_old: trainee, p_new: 'mine@example.test' }
    // All three requests renew the same token at once. They must get 403 for the action itself.
    const tries = [
      desk.admin({ action: 'set_password', email: trainee, password: PASSWORD }),
      desk.admin({ action: 'delete_account', email: trainee }),
      desk.ask('/functions/v1/studio-coach', {
        action: 'set_password',
        email: studioCoach,
        password: PASSWORD,
      }),
    ]
    expect((await Promise.all(tries)).map(({ status }) => status)).toEqual([403, 403, 403])
    expect((await desk.rpc('rename_client_email', take)).status).toBe(400)
    // The same call works from a session opened by mail at the corrected address, so the limit
    // applies to the old device and not to the coach.
    expect((await (await byMail(her)).rpc('rename_client_email', take)).status).toBe(200)
  })

  test('adding people as trainees or deputies does not sign them out of their own panel', async () => {
    const people = [owner, coach, deputy, studioCoach]
    await db.sql`insert into identity.accounts (email) select unnest(${people}::text[]) on conflict do nothing`
    // Takes the tokens before the rows are added, so that a session ended by the adding would show
    // up below.
    const desks = await Promise.all(people.map((email) => server.tokenOf(email)))
    for (const email of people) {
      await add(otherCoach, email)
      await db.as(
        otherCoach,
        (sql) => sql`insert into coach_deputies ${sql({ senior_email: otherCoach, deputy_email: email })}`,
      )
    }
    for (const token of desks) expect((await post('/rest/v1/clients/select', {}, token)).status).toBe(200)
  })

  // The rows are written through `db.sql`, with no person acting. Compare the owner's reassignment
  // above, which does sign out whoever held the address.
  test('rows written by the server or an operator sign nobody out', async () => {
    await db.sql`insert into identity.accounts (email) values (${her})`
    const token = await server.tokenOf(her)
    await db.sql`insert into clients ${db.sql({ email: her, coach_email: coach, ...period })}`
    await db.sql`insert into coaches ${db.sql({ email: her, role: 'senior' })}`
    expect((await post('/rest/v1/clients/select', {}, token)).status).toBe(200)
  })
})

describe('old and foreign roles open nothing', () => {
  test('a removed coach listed as their own trainee has no group, league or AI, and can not extend their coaching', async () => {
    await add(coach, coach)
    await db.sql`delete from coaches where email = ${coach}`
    const ask = (question: string) =>
      db.as(coach, async (sql) => (await sql.unsafe(`select ${question} as answer`))[0]!.answer)
    expect(await ask('my_coach()')).toBeNull()
    // The trainee row that names the coach as their own coach outlives the coach's row, and it
    // must not carry any rights. 42501 is Postgres's code for insufficient privilege.
    const write = db.as(
      coach,
      (sql) =>
        sql`insert into group_messages ${sql({ coach_email: coach, sender_email: coach, content: 'שלום' })}`,
    )
    await expect(write).rejects.toMatchObject({ code: '42501' })
    const extend = db.as(
      coach,
      (sql) => sql`update clients set coaching_end = '2199-01-01' where email = ${coach}`,
    )
    await expect(extend).rejects.toMatchObject({ code: '42501' })
    expect((await server.post(coach, '/functions/v1/leaderboard', {})).status).toBe(403)
    const counted = await db.as('server', (sql) => sql`select count_ai_request(${coach}) as refusal`)
    expect(counted).toEqual([{ refusal: 'stranger' }])
  })

  test('a coach whom another coach adds as a trainee becomes one only by agreeing', async () => {
    await add(otherCoach, coach)
    await db.sql`insert into workout_logs (client_email, log_date) values (${coach}, '2026-03-01')`
    // Runs as the other coach, so the number of rows is what that coach is allowed to see, not
    // what exists.
    const logs = () => db.as(otherCoach, (sql) => sql`select from workout_logs where client_email = ${coach}`)
    expect(await logs()).toHaveLength(0)
    const league = async () =>
      (await server.post(coach, '/functions/v1/leaderboard', {})).body as { coach: string }
    expect((await league()).coach).toBe(coach)
    expect(await db.as(coach, (sql) => sql`select my_coach()`)).toEqual([{ my_coach: null }])

    const device = await byMail(coach)
    // Signing in and using the app must not count as agreeing. Only `answer_coach` opens the logs
    // and changes the league.
    await device.rpc('update_own_last_seen')
    expect(await logs()).toHaveLength(0)
    await device.rpc('answer_coach', { p_coach: otherCoach, p_agrees: true })
    expect(await logs()).toHaveLength(1)
    expect((await league()).coach).toBe(otherCoach)
    await db.sql`truncate workout_logs`
  })
})
