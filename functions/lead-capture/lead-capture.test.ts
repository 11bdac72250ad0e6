/*
 * Posts leads to the lead-capture function as a guest and checks what reaches two tables: the
 * sales rows and the notifications of the brand's coach. The tests share one database and one
 * server, so both tables are emptied before each test. Results are read with SQL rather than
 * through the server. The last test changes the settings of the running server and must put them
 * back.
 */
import { afterAll, beforeEach, expect, test } from 'vitest'
import { smallWorld } from '../../tests/database.ts'
import { testServer } from '../../tests/server.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const coach = server.settings.brandCoach

const send = (body: unknown) => server.post('guest', '/functions/v1/lead-capture', body)
const leads = () =>
  db.sql`select client_name, lead_phone, lead_note, status, source from coach_sales where coach_email = ${coach} order by id`
const bell = () =>
  db.sql`select client_email, client_name, read, data from coach_notifications where coach_email = ${coach} order by id`

beforeEach(() => db.sql`truncate coach_sales, coach_notifications`)

const dana = { name: 'דנה', phone: '050-555 0101 (בערב)', note: 'לפני החתונה' }

test('a lead reaches the brand’s coach once, however often it is sent', async () => {
  // Sent together rather than in turn, so recognizing a repeat must also work between requests
  // that overlap. Any of the three may win, hence the sorting: the comma in a "deduped" answer
  // sorts before the closing brace of the plain one.
  const answers = await Promise.all([dana, dana, dana].map(send))
  expect(answers.map(({ body }) => JSON.stringify(body)).sort()).toEqual([
    '{"ok":true,"deduped":true}',
    '{"ok":true,"deduped":true}',
    '{"ok":true}',
  ])
  expect(await leads()).toEqual([
    {
      client_name: 'דנה',
      lead_phone: '050-555 0101',
      lead_note: 'לפני החתונה',
      status: 'lead',
      source: 'chat',
    },
  ])
  expect(await bell()).toEqual([
    {
      client_email: '',
      client_name: 'דנה',
      read: false,
      data: { kind: 'new_lead', source: 'chat', phone: '050-555 0101', note: 'לפני החתונה' },
    },
  ])
})

test('somebody else with the same phone, written differently, joins the lead, and the coach’s bell rings again', async () => {
  await send(dana)
  await send({ name: 'יוסי', phone: '+972 50 555 0101', note: 'אחרי התקף לב' })
  // One row remains. It keeps the first spelling of the phone and collects the names, while each
  // notification has its own sender's name and note.
  expect((await leads()).map(({ client_name, lead_phone }) => [client_name, lead_phone])).toEqual([
    ['דנה, יוסי', '050-555 0101'],
  ])
  expect((await bell()).map(({ client_name, data }) => [client_name, data.phone, data.note])).toEqual([
    ['דנה', '050-555 0101', 'לפני החתונה'],
    ['יוסי', '050-555 0101', 'אחרי התקף לב'],
  ])
})

test('after a day, or once the lead has paid, the same phone counts as a new lead', async () => {
  await send(dana)
  // Just over a day. The send after it makes a fresh row, so the third send can only be new
  // because of the status 'paid'.
  await db.sql`update coach_sales set created_at = now() - interval '25 hours'`
  expect((await send(dana)).body).toEqual({ ok: true })
  await db.sql`update coach_sales set status = 'paid'`
  expect((await send({ ...dana, note: undefined })).body).toEqual({ ok: true })
  expect((await leads()).map(({ lead_note }) => lead_note)).toEqual([dana.note, dana.note, null])
})

test('refuses invalid names and phones, cuts long texts between characters, and fails without a brand coach', async () => {
  const refused = (error: string) => ({ status: 400, body: { error } })
  expect(await send('no record')).toEqual(refused('שם קצר מדי'))
  // The two middle numbers have 8 and 9 digits, the long one 16. The phone stands in both compared
  // pairs so that a failure shows which one it was.
  for (const phone of ['', '12345678', '050-555 010', '1234567890123456', undefined])
    expect([phone, await send({ ...dana, phone })]).toEqual([phone, refused('מספר טלפון לא תקין')])
  expect(await leads()).toEqual([])

  // Each emoji takes two UTF-16 units, so a cut at 80 units would leave 40 of them. Expecting 80
  // and 200 whole ones shows that characters are counted.
  await send({ name: '🙂'.repeat(100), phone: '+972 50 555 0101', note: '🙂'.repeat(300) })
  const [{ client_name, lead_note }] = (await leads()) as unknown as [Record<string, string>]
  expect([client_name, lead_note]).toEqual(['🙂'.repeat(80), '🙂'.repeat(200)])

  // The server reads this same object, so the change applies to the next request. `leads` uses the
  // address saved at the top and still finds the emoji lead.
  server.settings.brandCoach = ''
  expect((await send({ ...dana, phone: '050-5550102' })).status).toBe(500)
  server.settings.brandCoach = coach
  expect(await leads()).toHaveLength(1)
})
