/** Tests signing in by password and by link, staying signed in, and the attacks on each. */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { type TestDatabase, testDatabase } from '../../tests/database.ts'
import { owner } from '../../tests/people.ts'
import { type TestServer, testServer } from '../../tests/server.ts'
import { connect } from '../client/client.ts'
import { standIns } from '../outside/stand-ins.ts'
import { callerOf } from './caller.ts'
import { hashPassword } from './passwords.ts'
import { openSession } from './sessions.ts'
import { issueToken } from './tokens.ts'

const dana = 'dana@example.test'
const password = 'סוד-ארוך-7'

let db: TestDatabase
let server: TestServer
let hash: string

beforeAll(async () => {
  db = await testDatabase()
  server = await testServer(db.url)
  hash = await hashPassword(password)
})
beforeEach(async () => {
  await db.sql`truncate identity.accounts, identity.links, identity.tries cascade`
  await db.sql`insert into identity.accounts (email, password_hash) values (${dana}, ${hash})`
})
afterAll(async () => {
  await server?.stop()
  await db.close()
})

const device = () => connect({ url: server.url, key: server.settings.publishableKey })
const post = async (path: string, body: object) =>
  (await server.post('guest', `/auth/v1/${path}`, body)) as Posted
interface Posted {
  status: number
  body: { code: string; message: string; renewal_token: string; access_token: string; email: string }
}

describe('with a password', () => {
  test('the case of an address does not matter, and the token has it in lower case', async () => {
    const { data } = await device().auth.signIn(' Dana@Example.TEST ', password)
    const claims = data!.access_token.split('.').map((part) => Buffer.from(part, 'base64url').toString())
    expect(JSON.parse(claims[0]!)).toMatchObject({ alg: 'HS256', kid: expect.any(String) })
    expect(JSON.parse(claims[1]!)).toMatchObject({ email: dana, role: 'signed_in', iat: expect.any(Number) })
  })

  test('a phone number opens the account also with its hyphen and spaces, and counts as one attempt', async () => {
    await db.sql`update identity.accounts set password_hash = ${await hashPassword('0528811210')}`
    const opens = async (typed: string) => (await post('sign-in', { email: dana, password: typed })).status
    for (const typed of ['0528811210', '052-8811210', ' 052 881 1210'])
      expect([typed, await opens(typed)]).toEqual([typed, 200])
    for (const typed of ['052-8811211', '052-8811210x', '-'])
      expect([typed, await opens(typed)]).toEqual([typed, 400])
    expect(await db.sql`select count from identity.tries`).toEqual([{ count: 3 }])

    // A password that was set with a hyphen still needs it.
    await db.sql`update identity.accounts set password_hash = ${await hashPassword('12-34-56')}`
    expect([await opens('12-34-56'), await opens('123456')]).toEqual([200, 400])
  })

  test('the answer names the person’s recent addresses, but none that somebody else has taken since', async () => {
    const [old, taken] = ['old@example.test', 'taken@example.test']
    await db.sql`insert into private.moves (was, becomes) values (${old}, ${dana}), (${taken}, ${dana})`
    await db.sql`insert into coaches (email) values (${taken})`
    expect((await device().auth.signIn(dana, password)).data?.was).toEqual([old])
  })

  test('an unknown address and a wrong password get the same answer after the same time', async () => {
    const answerTo = async (email: string) => {
      let quickest = Number.POSITIVE_INFINITY
      let answer: unknown
      for (let round = 0; round < 3; round++) {
        const start = process.cpuUsage() // elapsed time would include other programs' work
        answer = await post('sign-in', { email, password: 'wrong one' })
        quickest = Math.min(quickest, process.cpuUsage(start).user)
      }
      return { answer, quickest }
    }
    const wrong = await answerTo(dana)
    const unknown = await answerTo('nobody@example.test')
    expect(unknown.answer).toEqual(wrong.answer)
    expect(unknown.quickest).toBeGreaterThan(wrong.quickest / 2)
  })

  test('after ten wrong passwords even the right one is refused for a quarter of an hour', async () => {
    const guesses = await Promise.all(
      Array.from({ length: 13 }, (_, guess) => post('sign-in', { email: dana, password: `guess ${guess}` })),
    )
    expect(guesses.filter(({ status }) => status === 429)).toHaveLength(3)
    expect((await device().auth.signIn(dana, password)).error?.status).toBe(429)
    await db.sql`update identity.tries set since = since - interval '16 minutes'`
    expect((await device().auth.signIn(dana, password)).error).toBeNull()
  })

  test('wrong guesses by strangers do not lock people out of a browser they have used before', async () => {
    const from = (cookie: string) => async (email: string, password: string) => {
      const body = JSON.stringify({ email, password })
      const headers = { apikey: server.settings.publishableKey, cookie }
      const answer = await fetch(`${server.url}/auth/v1/sign-in`, { method: 'POST', headers, body })
      return { status: answer.status, cookie: answer.headers.get('set-cookie')?.split(';')[0] ?? '' }
    }
    const { cookie } = await from('')(dana, password)
    for (let guess = 0; guess < 11; guess++) await from('')(dana, 'wrong one')
    const [hers, strangers] = [from(`theme=dark; ${cookie}`), from(cookie.replace(/=.{8}/, '=00000000'))]
    expect([(await hers(dana, password)).status, (await strangers(dana, password)).status]).toEqual([
      200, 429,
    ])
    // Somebody who guesses on Dana's own browser gets no more attempts than a stranger.
    const guesses = await Promise.all(Array.from({ length: 12 }, () => hers(dana, 'wrong one')))
    expect(guesses.filter(({ status }) => status === 429)).toHaveLength(2)
  })
})

describe('by link', () => {
  const page = () => `${server.url}/login/?coach=7&x="<b>`
  /** Requests a link and returns it from the mail. */
  async function mailedLink(email = 'new@example.test'): Promise<URL> {
    expect((await device().auth.sendLink(email, page())).error).toBeNull()
    expect(lastMail().to).toEqual([email])
    return lastLink()
  }
  const lastMail = () => standIns(server.settings).mail.sent.at(-1)!.body as { to: string[]; html: string }
  const lastLink = () => new URL(/href="([^"]+)"/.exec(lastMail().html)![1]!.replaceAll('&amp;', '&'))
  const tokenIn = (link: URL) => link.hash.slice('#sb-link='.length)

  test('a link leads back to the page with its query, creates a missing account and works once', async () => {
    const link = await mailedLink()
    expect(link.href.replace(link.hash, '')).toBe(new URL(page()).href)
    const arrivals = await Promise.all([1, 2].map(() => post('arrive', { token: tokenIn(link) })))
    expect(arrivals.map(({ status }) => status).sort()).toEqual([200, 400])
    expect(await db.sql`select email, password_hash from identity.accounts where email <> ${dana}`).toEqual([
      { email: 'new@example.test', password_hash: null },
    ])
  })

  test('a link expires after an hour', async () => {
    const [late, inTime] = [await mailedLink(), await mailedLink()]
    await db.sql`update identity.links set created_at = now() - interval '59 minutes'`
    expect((await post('arrive', { token: tokenIn(inTime) })).status).toBe(200)
    await db.sql`update identity.links set created_at = now() - interval '61 minutes'`
    expect((await post('arrive', { token: tokenIn(late) })).body.code).toBe('spent_link')
  })

  test('a link leads only to our own sites', async () => {
    const { host } = new URL(server.settings.siteUrl)
    const foreign = [
      'https://evil.test/login',
      `https://${host}@evil.test/`,
      `https://${host}.evil.test/`,
      `https://${host}/`, // the site uses http here
      'javascript:alert(1)//localhost',
      '/login',
      undefined,
    ]
    for (const return_to of foreign) {
      expect((await post('link', { email: dana, return_to })).body.code, return_to).toBe('foreign_page')
    }
    server.settings.returnOrigins.push('coaching://app')
    expect((await post('link', { email: dana, return_to: 'coaching://app/login' })).status).toBe(200)
    expect((await post('link', { email: dana, return_to: 'coaching://other/login' })).status).toBe(400)
  })

  test('a failure to send the mail is reported', async () => {
    const { mail } = standIns(server.settings)
    mail.next({ status: 500 })
    expect((await post('link', { email: dana, return_to: page() })).status).toBe(502)
  })

  test('a link works even if the mail service accepted the mail too late', async () => {
    const { mail } = standIns(server.settings)
    const answer = mail.answer.bind(mail)
    vi.spyOn(mail, 'answer').mockImplementationOnce(async (request) => {
      await answer(request)
      throw new DOMException('The operation was aborted due to timeout', 'TimeoutError')
    })
    expect((await post('link', { email: dana, return_to: page() })).status).toBe(502)
    expect((await post('arrive', { token: tokenIn(lastLink()) })).status).toBe(200)
  })

  test('strangers can not flood a mailbox with links, and its owner still gets one', async () => {
    const { sent } = standIns(server.settings).mail
    const ask = () => post('link', { email: dana, return_to: page() })
    const before = sent.length
    const answers = await Promise.all(Array.from({ length: 20 }, ask))
    expect([sent.length - before, ...new Set(answers.map(({ status }) => status))]).toEqual([5, 200])
    await db.sql`update identity.links set created_at = created_at - interval '6 minutes'`
    expect((await post('arrive', { token: tokenIn(await mailedLink(dana)) })).status).toBe(200)
  })

  test('a new password invalidates links mailed before', async () => {
    const { admin } = server.as('server').auth
    for (const change of [
      () => admin.setPassword(dana, 'another one', owner),
      () => server.as(dana).auth.setPassword('one more'),
    ]) {
      const link = await mailedLink(dana)
      expect((await change()).error).toBeNull()
      expect((await post('arrive', { token: tokenIn(link) })).body.code).toBe('spent_link')
    }
  })
})

describe('staying signed in', () => {
  const signIn = async () => (await post('sign-in', { email: dana, password })).body.renewal_token
  const renew = (renewal_token: string) => post('renew', { renewal_token })
  const changeAddress = () => db.sql`select identity.move(${dana}, 'dana.cohen@example.test', false)`

  test('simultaneous renewals all succeed, and a renewal returns a changed address', async () => {
    const token = await signIn()
    const renewals = await Promise.all([renew(token), renew(token), renew(token)])
    expect(renewals.map(({ status }) => status)).toEqual([200, 200, 200])
    await changeAddress()
    expect((await renew(token)).body.email).toBe('dana.cohen@example.test')
  })

  test('signing out ends the session on this device or on all', async () => {
    const [phone, tablet, laptop] = [await signIn(), await signIn(), await signIn()]
    await post('sign-out', { renewal_token: phone })
    expect([(await renew(phone)).status, (await renew(tablet)).status]).toEqual([401, 200])
    await post('sign-out', { renewal_token: tablet, everywhere: true })
    expect([(await renew(tablet)).status, (await renew(laptop)).status]).toEqual([401, 401])
  })

  /** Returns the status a token gets for rows, files, live messages, server functions and the account itself. */
  async function doorsOpenTo(token: string): Promise<number[]> {
    const ask = async (path: string, body?: string) => {
      const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
      const answer = await fetch(server.url + path, { method: body ? 'POST' : 'GET', headers, body })
      await answer.body?.cancel()
      return answer.status
    }
    return Promise.all([
      ask('/rest/v1/coaches/select', '{}'),
      ask('/storage/v1/files/client-files/feed/x/1.txt', '{}'),
      ask('/realtime/v1/listen', '{"choices":[]}'),
      ask('/functions/v1/leaderboard', '{}'),
      ask('/auth/v1/user'),
    ])
  }
  const open = [200, 403, 200, 403, 200]
  const refused = [401, 401, 401, 401, 401]

  const { admin } = connect({ url: '', key: '' }).auth
  type Admin = typeof admin
  test.each<[string, (admin: Admin) => Promise<unknown>, renewed: number]>([
    ['the address changes', changeAddress, 200],
    ['somebody else sets a new password', (admin) => admin.setPassword(dana, 'another one', owner), 401],
    ['the account is deleted', () => db.sql`delete from identity.accounts where email = ${dana}`, 401],
    ['the device signs out', () => post('sign-out', { renewal_token: signedIn }), 401],
  ])('a token ends at once when %s', async (_case, end, renewed) => {
    const { body } = await post('sign-in', { email: dana, password })
    signedIn = body.renewal_token
    expect(await doorsOpenTo(body.access_token)).toEqual(open)
    await end(server.as('server').auth.admin)
    expect(await doorsOpenTo(body.access_token)).toEqual(refused)
    const renewal = await renew(body.renewal_token)
    expect(renewal.status).toBe(renewed)
    if (renewed === 200) expect(await doorsOpenTo(renewal.body.access_token)).toEqual(open)
  })
  let signedIn: string

  test('people who set their own password stay signed in on that device only, with a new token', async () => {
    const [phone, laptop] = await Promise.all([1, 2].map(() => post('sign-in', { email: dana, password })))
    const set = await fetch(`${server.url}/auth/v1/password`, {
      method: 'POST',
      headers: { authorization: `Bearer ${phone!.body.access_token}` },
      body: JSON.stringify({ password: 'another one' }),
    })
    expect(set.status).toBe(200)
    expect(await doorsOpenTo(phone!.body.access_token)).toEqual(refused)
    const renewals = await Promise.all([phone, laptop].map((device) => renew(device!.body.renewal_token)))
    expect(renewals.map(({ status }) => status)).toEqual([200, 401])
  })
})

describe('signing in while the password is replaced', () => {
  /** Lets `work` run until it waits for a lock of the open transaction. */
  const waitingFor = async (work: Promise<unknown>) => {
    const isWaiting = async () => expect(await db.sql`select from pg_locks where not granted`).not.toEqual([])
    await Promise.race([work, vi.waitFor(isWaiting, 20_000)])
  }

  test('opens nothing if the new password is stored first', async () => {
    let signingIn!: Promise<Posted>
    await db.sql.begin(async (sql) => {
      await sql`update identity.accounts set password_hash = ${hash.replace(/.$/, '')}`
      signingIn = post('sign-in', { email: dana, password })
      await waitingFor(signingIn)
    })
    expect((await signingIn).body.code).toBe('wrong_password')
    expect(await db.sql`select from identity.sessions`).toHaveLength(0)
  })

  test('by a mailed link doesn’t block whoever replaces it', async () => {
    await db.sql`insert into identity.links (secret_hash, email) values ('x', ${dana})`
    let replacing!: Promise<{ error: unknown }>
    await db.sql.begin(async (sql) => {
      await sql`delete from identity.links`
      replacing = server.as('server').auth.admin.setPassword(dana, 'another one', owner)
      await waitingFor(replacing)
      await sql`update identity.accounts set last_sign_in_at = now()`
    })
    expect((await replacing).error).toBeNull()
  })

  test.each<[string, lender: string | null, replace: () => Promise<unknown>, devices: number]>([
    ['by a coach', null, () => server.as('server').auth.admin.setPassword(dana, 'another one', owner), 0],
    ['by its owner', null, () => server.as(dana).auth.setPassword('another one'), 1],
    [
      'by a mailed link',
      'former@example.test',
      async () => void (await db.sql`select identity.receive_owner(${dana})`),
      0,
    ],
  ])('is ended %s if the session is stored first', async (who, lender, replace, devices) => {
    if (who === 'by its owner') await server.tokenOf(dana)
    await db.sql`update identity.accounts set lender = ${lender}`
    let replacing!: Promise<unknown>
    await db.sql.begin(async (sql) => {
      const [account] = await sql`select id from identity.accounts`
      await openSession(server.backend, sql, account!.id, dana, lender)
      replacing = replace()
      await waitingFor(replacing)
    })
    await replacing
    expect(await db.sql`select from identity.sessions`).toHaveLength(devices)
  })
})

test('only the account owner and the server key can set a password, of at least six characters', async () => {
  const own = server.as(dana).auth
  expect((await own.setPassword('12345')).error?.message).toBe('סיסמה קצרה מדי — לפחות 6 תווים')
  expect((await own.setPassword('123456')).error).toBeNull()
  expect((await device().auth.signIn(dana, '123456')).error).toBeNull()

  const { admin } = server.as('server').auth
  expect(await admin.find('new@example.test')).toEqual({ data: null, error: null })
  expect((await admin.create('New@example.test', '123456', owner)).error).toBeNull()
  expect((await admin.create('new@example.test', '123456', owner)).error?.status).toBe(409)
  expect((await admin.setPassword('nobody@example.test', '123456', owner)).error?.status).toBe(404)
  expect((await device().auth.signIn('new@example.test', '123456')).error).toBeNull()
  for (const who of ['guest', dana, owner]) {
    expect((await server.as(who).auth.admin.setPassword(dana, 'stolen', owner)).error?.code, who).toBe(
      '42501',
    )
  }
})

test('only a valid token or key identifies a caller', async () => {
  const { settings, backend } = server
  const issuedAt = (seconds: number) => {
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + seconds * 1000 })
    const token = issueToken(settings.tokenSecret, dana, 'phone')
    vi.useRealTimers()
    return token
  }
  const good = issuedAt(0)
  const [header, , signature] = good.split('.')
  const claims = { iat: 0, exp: 9e9, role: 'signed_in', email: owner }
  const forged = Buffer.from(JSON.stringify(claims)).toString('base64url')
  const none = Buffer.from('{"alg":"none"}').toString('base64url')
  const asked = (headers: Record<string, string>, using = backend) =>
    callerOf(using, new Request('http://x', { headers })).then(
      ({ role, email }) => email ?? role,
      (error) => error.code,
    )
  const bearer = (token: string, using = backend) => asked({ authorization: `Bearer ${token}` }, using)

  expect(await bearer(good)).toBe(dana)
  expect(await asked({ authorization: `bearer ${good}` })).toBe(dana)
  expect(await bearer(settings.serverKey)).toBe('server')
  expect(await asked({ apikey: settings.publishableKey })).toBe('guest')
  expect(await asked({ apikey: settings.serverKey })).toBe('PGRST302')
  expect(await asked({})).toBe('PGRST302')
  expect(await bearer('')).toBe('PGRST302')
  expect(await bearer(issuedAt(60))).toBe('PGRST303')
  expect(await bearer(issuedAt(-3600))).toBe('PGRST301')
  const bad = [
    'undefined',
    'null',
    '..',
    `${header}.${forged}.${signature}`,
    `${none}.${forged}.`,
    issueToken('x', dana, 'phone'),
  ]
  for (const token of bad) expect(await bearer(token), token).toBe('PGRST301')

  const withoutKeys = { ...backend, settings: { ...settings, serverKey: '', publishableKey: '' } }
  for (const token of ['', ' ', 'undefined'])
    expect(await bearer(token, withoutKeys), token).toMatch(/^PGRST30/)
})
