/** Tests what all server functions share: who may call them, and how results and errors become responses. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { FunctionError, type ServerFunction } from '../../functions/function.ts'
import { type TestDatabase, testDatabase } from '../../tests/database.ts'
import { addPeople, coach, trainee } from '../../tests/people.ts'
import { signInAs } from '../../tests/sign-in.ts'
import { readSettings, type Settings } from '../settings.ts'
import { type Runner, runnerOf } from './run.ts'

let db: TestDatabase
let run: Runner
let settings: Settings

beforeAll(async () => {
  db = await testDatabase()
  await addPeople(db)
  const env = {
    ADMIN_DB_KEY: 'server key',
    TOKEN_SECRET: 'secret',
    PUBLISHABLE_KEY: 'public',
    TG_WEBHOOK_SECRET: 'bot secret',
  }
  settings = readSettings(env)
  run = runnerOf({ settings, sql: db.sql })
})
afterAll(() => db.close())

/**
 * Flattens an answer to one line of status, content type without its charset, and body, such as
 * `200 text/plain ready`. The default for `by` is evaluated at each call, so it finds the runner
 * that `beforeAll` has made. `dry=1` is there for the test that reads `query`.
 */
const ask = async (wanted: ServerFunction, headers: Record<string, string> = {}, body?: string, by = run) => {
  const answer = await by(
    wanted,
    new Request('http://server/functions/v1/x?dry=1', { method: 'POST', headers, body }),
  )
  return `${answer.status} ${answer.headers.get('content-type')?.split(';')[0]} ${await answer.text()}`
}

test('each function admits the callers it declares, and refuses others with its own message', async () => {
  // Puts the admitted caller into the answer, so that `for null` can be told from a person's
  // address.
  const answer = (call: object) => `for ${Reflect.get(call, 'caller')}`
  const server = { authorization: 'Bearer server key' }
  const person = { authorization: `Bearer ${await signInAs({ settings, sql: db.sql }, coach)}` }
  const bot = { 'x-telegram-bot-api-secret-token': 'bot secret' }
  // The four answers expected for each kind belong to a call without headers, then with the server
  // key, a coach's token and the bot's secret. The server key gets `unauthorized` from a signed-in
  // function, not `no auth`, because it is a token, though no account's.
  const kinds: [ServerFunction, string[]][] = [
    [{ admits: 'everyone', answer }, ['200 for null', '200 for null', '200 for null', '200 for null']],
    [
      { admits: 'signed-in', answer },
      [
        '401 {"error":"no auth"}',
        '401 {"error":"unauthorized"}',
        `200 for ${coach}`,
        '401 {"error":"no auth"}',
      ],
    ],
    [
      { admits: 'scheduler', answer },
      ['401 Unauthorized', '200 for null', '401 Unauthorized', '401 Unauthorized'],
    ],
    [
      { admits: 'scheduler or signed-in', unknownCaller: 'לא מזוהה', answer },
      ['401 {"error":"לא מזוהה"}', '200 for null', `200 for ${coach}`, '401 {"error":"לא מזוהה"}'],
    ],
    [{ admits: 'chat-bot', answer }, ['403 forbidden', '403 forbidden', '403 forbidden', '200 for null']],
  ]
  for (const [wanted, expected] of kinds) {
    // The replacement cuts out the content type: `200 text/plain for null` becomes `200 for null`.
    // `admits` stands in both lists so that a failed comparison shows which kind it was.
    const answers = await Promise.all([{}, server, person, bot].map((headers) => ask(wanted, headers)))
    expect([wanted.admits, ...answers.map((text) => text.replace(/ \w+\/\w+/, ''))]).toEqual([
      wanted.admits,
      ...expected,
    ])
  }
})

test('an unset key matches nothing', async () => {
  // Copies `outside` as well, because the other tests share `settings`.
  const unset = { ...settings, serverKey: '', outside: { ...settings.outside, botSecret: '' } }
  const by = runnerOf({ settings: unset, sql: db.sql })
  const answer = () => 'let in'
  // `undefined` and `null` are here because a missing key that was turned into text would match
  // them.
  for (const authorization of ['Bearer ', 'Bearer', 'Bearer undefined', 'Bearer null', '']) {
    expect(await ask({ admits: 'scheduler', answer }, { authorization }, undefined, by)).toContain('401')
  }
  expect(
    await ask({ admits: 'chat-bot', answer }, { 'x-telegram-bot-api-secret-token': '' }, undefined, by),
  ).toContain('403')
})

test('a function can read all rows, and its errors are returned with its own messages', async () => {
  // Naming the `answer` type of this one variant gives the functions passed in typed parameters,
  // such as `sb` and `query`.
  const open = (answer: Extract<ServerFunction, { admits: 'everyone' }>['answer']): ServerFunction => ({
    admits: 'everyone',
    answer,
  })
  const names = open(async ({ sb, bodyOrEmpty, query }) => {
    const { data } = await sb.from('clients').select('name').eq('email', trainee).one()
    return { ...data, sent: bodyOrEmpty, dry: query.get('dry') }
  })
  expect(await ask(names, {}, '{"a":1}')).toBe(
    '200 application/json {"name":"דנה מזרחי","sent":{"a":1},"dry":"1"}',
  )
  // A body that isn't JSON fails only a function that reads `body`, as the next call does.
  // `bodyOrEmpty` gives an empty record instead.
  expect(await ask(names, {}, 'no JSON')).toContain('"sent":{}')
  expect(
    await ask(
      open(({ body }) => body),
      {},
      'no JSON',
    ),
  ).toMatch(/^500 application\/json {"error":".*JSON/)
  expect(await ask(open(() => Promise.reject(new FunctionError(404, 'המתאמן לא נמצא'))))).toBe(
    '404 application/json {"error":"המתאמן לא נמצא"}',
  )
  // A function may return a Response of its own, which keeps its content type and isn't wrapped in
  // JSON.
  expect(await ask(open(() => fetch('data:text/plain,ready')))).toBe('200 text/plain ready')

  // A scheduler's function reports its error as plain text, where the functions above answer with
  // a JSON record.
  const failing: ServerFunction = { admits: 'scheduler', answer: () => Promise.reject(new Error('no table')) }
  expect(await ask(failing, { authorization: 'Bearer server key' })).toBe('500 text/plain error: no table')

  // One byte more than a megabyte, which is the limit for a function that doesn't set `megabytes`.
  // With 2 it gets through, and `names` answers 200 although the text isn't JSON, because it reads
  // `bodyOrEmpty`.
  const body = 'x'.repeat(1024 * 1024 + 1)
  expect(await ask(names, {}, body)).toContain('413')
  expect(await ask({ ...names, megabytes: 2 }, {}, body)).toContain('200')
  const photos: ServerFunction = { admits: 'signed-in', megabytes: 2, answer: () => 'seen' }
  // Both are signed in and send the same body to the same function, yet only the trainee gets the
  // larger limit. So the limit depends on who asks, not just on `megabytes`.
  for (const [who, answer] of [
    [trainee, '200'],
    ['stranger@example.test', '413'],
  ] as const) {
    const authorization = `Bearer ${await signInAs({ settings, sql: db.sql }, who)}`
    // The length is given by hand, because a `Request` built in code doesn't add this header
    // itself.
    const headers = { authorization, 'content-length': `${body.length}` }
    expect([who, await ask(photos, headers, body)]).toEqual([who, expect.stringContaining(answer)])
  }
})

test('functions reach the database and the accounts whatever the site’s address is', async () => {
  const look: ServerFunction = {
    admits: 'everyone',
    // Asks for a row and for an account, because the in-process client sends `/rest/` paths and
    // the others to different handlers.
    answer: async ({ sb }) => {
      const { data } = await sb.from('clients').select('email').eq('email', trainee).one()
      return [data?.email, (await sb.auth.admin.find(coach)).data?.email]
    },
  }
  for (const siteUrl of ['https://אימון.example', 'https://Site.example:443', 'https://site.example/app']) {
    const by = runnerOf({ settings: { ...settings, siteUrl }, sql: db.sql })
    expect(await ask(look, {}, undefined, by), siteUrl).toContain(JSON.stringify([trainee, coach]))
  }
})
