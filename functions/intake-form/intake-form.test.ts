import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { smallWorld } from '../../tests/database.ts'
import { owner } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'
import { amountIn } from './index.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const { mail, formMail } = standIns(server.settings)
vi.spyOn(console, 'log').mockImplementation(() => {})

/**
 * Fields whose value is undefined are missing from the JSON, so `pdf_error` only arrives if the
 * PDF failed.
 */
interface Answer {
  id: number
  pdf_url: string
  pdf_error?: string
  mail_sent: boolean
  mail_via?: string
  mail_error?: string
}
const send = (body: unknown) => server.post('guest', '/functions/v1/intake-form', body)
/**
 * Fills in the required name, which a test can override. The status is not checked: after a
 * refusal, `error` is set and `id` is missing.
 */
const sent = async (body: object) =>
  (await send({ full_name: 'שחר אלבז', ...body })).body as Answer & { error?: string }
const row = async (id: number) => (await db.sql`select * from intake_forms where id = ${id}`)[0]!

// A questionnaire gets its own mail only while at most 5 rows, itself included, are recent.
// Without the shift, rows of earlier tests would count, and tests that expect a mail would fail.
beforeEach(async () => {
  mail.reset()
  formMail.reset()
  await db.sql`update intake_forms set created_at = created_at - interval '1 hour'` // many at once are mailed together
})

/**
 * Pads to 120 bytes, which make 160 characters of base64. That is above the minimum of 100, so the
 * first bytes decide, not the length. `latin1` keeps `\x89` a single byte; UTF-8 would make it
 * two, and the PNG pattern would not match.
 */
const base64 = (begin: string) => Buffer.from(begin.padEnd(120, 'x'), 'latin1').toString('base64')
const png = base64('\x89PNG\r\n\x1a\n')

test('stores a questionnaire and its files until the payment is checked, and mails all of it to the owner', async () => {
  const answers = { 'מה המטרה?': 'לרוץ 10 ק״מ <בלי> לעצור', גיל: '', 'א אחרונה': 'כן' }
  const answer = await sent({
    full_name: '  שחר אלבז ',
    email: ' Shahar@Example.TEST',
    phone: '052-5550401',
    answers,
    plan_label: 'ליווי 3 חודשים — 1,499.90 ₪',
    payment_ref: '4821',
    proof_base64: `data:image/png;base64,${png}`,
    pdf_base64: `data:application/pdf;base64,${base64('%PDF-1.4')}`,
    pdf_client_error: 'none',
  })
  expect(answer).toMatchObject({ ok: true, mail_sent: true, mail_via: 'resend', pdf_client_error: 'none' })
  const form = await row(answer.id)
  expect(form).toMatchObject({
    full_name: 'שחר אלבז',
    email: 'shahar@example.test',
    payment_amount: '1499.90',
    payment_status: 'pending',
    pdf_url: answer.pdf_url,
  })
  // `toMatchObject` ignores the order of keys, so it is compared here: the mail numbers the
  // questions in this order.
  expect(Object.keys(form.answers)).toEqual(Object.keys(answers))
  // Keeps only the link's path and asks the test server for it, whatever host the stored link
  // names.
  const link = (url: string) => server.url + new URL(url).pathname
  const [proof, pdf] = await Promise.all(
    [form.payment_proof_url, form.pdf_url].map((url) => fetch(link(url))),
  )
  expect([proof!.headers.get('content-type'), pdf!.headers.get('content-type')]).toEqual([
    'image/png',
    'application/pdf',
  ])
  expect(form.payment_proof_url).toMatch(/\/intake\/proof_\d+_\d+_[0-9a-f]{32}\.png$/)

  expect(mail.sent[0]!.body).toMatchObject({
    to: [owner],
    subject: '📋 שאלון קליטה (ממתין לאימות) — שחר אלבז',
  })
  // Takes the first file listed, so this relies on no other letter lying in the outbox.
  const outbox = join(server.settings.dataDir, 'outbox')
  const letter = await readFile(join(outbox, (await readdir(outbox))[0]!), 'utf8')
  expect(letter).toContain('&lt;בלי&gt;')
  expect(letter.indexOf('1. מה המטרה?')).toBeLessThan(letter.indexOf('3. א אחרונה'))
  expect(letter).toMatch(/2\. גיל<\/td>\s*<td[^>]*>—/)
  for (const text of [form.payment_proof_url, form.pdf_url, 'שאלון קליטה חדש', '1,499.90 ₪'])
    expect(letter).toContain(text)
})

// The first two pass the length check and fail because their bytes match no picture type. The
// third has only 34 characters with its prefix, so it is refused before it is decoded.
test.each([
  ['an SVG, which may contain a script,', 'svg+xml', base64('<svg onload="alert(1)">')],
  ['a page declared as a picture', 'png', base64('<!doctype html><script>')],
  ['a file too short to be a picture', 'png', 'iVBORw0KGgo='],
])('%s is not stored as proof', async (_what, type, data) => {
  const { id, mail_sent } = await sent({ proof_base64: `data:image/${type};base64,${data}` })
  expect([(await row(id)).payment_proof_url, mail_sent]).toEqual([null, true])
})

// The PDF comes without a data URL prefix, which is allowed, so its first bytes cause the refusal.
// Answers that are not a record are stored as an empty one.
test('reports an invalid PDF and still stores the questionnaire', async () => {
  const { id, pdf_url, pdf_error } = await sent({ pdf_base64: base64('<script>'), answers: 'a text' })
  expect([pdf_url, pdf_error]).toEqual(['', 'הקובץ אינו PDF'])
  expect(await row(id)).toMatchObject({ pdf_url: null, answers: {}, payment_amount: null })
})

// `mail_error` can be set although the mail was sent: it then tells why the first service failed.
// If both fail, it joins both messages in the order of the attempts.
test('if one mail service refuses, tries the other and reports the first failure', async () => {
  mail.always({ status: 422, body: 'no such sender' })
  expect(await sent({})).toMatchObject({
    mail_sent: true,
    mail_via: 'web3forms',
    mail_error: 'resend 422: no such sender',
  })
  expect(formMail.sent[0]!.body).toMatchObject({ email: owner, from_name: 'Zorvane — שאלון קליטה' })
  formMail.always({ status: 403, body: '' })
  mail.always({ unreachable: true })
  expect(await sent({})).toMatchObject({
    mail_sent: false,
    mail_error: 'resend: fetch failed · web3forms 403: ',
  })
})

// Each call inserts its row before it counts the recent ones, so from the sixth row on every call
// sees more than 5. At most 5 of the 12 are mailed alone, and fewer if the inserts overlap, hence
// "at least 7" waiting.
test('questionnaires that come all at once are mailed together, and again if the mail failed', async () => {
  const run = async () => {
    const authorization = `Bearer ${server.settings.serverKey}`
    const path = `${server.url}/functions/v1/intake-mail`
    return (await fetch(path, { method: 'POST', headers: { authorization } })).text()
  }
  const answers = await Promise.all(Array.from({ length: 12 }, (_, i) => sent({ full_name: `דנה ${i} <b>` })))
  const waiting = answers.filter(({ mail_sent }) => !mail_sent).length
  expect(waiting).toBeGreaterThanOrEqual(7)
  expect(mail.sent).toHaveLength(12 - waiting)
  expect(await run()).toBe(`ok — ${waiting} wait`)

  // The run before this mailed nothing, because the questionnaires were too new. Now they are old
  // enough, but a failed mail must leave them waiting for the next run.
  await db.sql`update intake_forms set created_at = created_at - interval '11 minutes'`
  mail.always({ status: 500 })
  formMail.always({ status: 500 })
  expect(await run()).toContain('not mailed')
  mail.reset()
  expect([await run(), await run()]).toEqual([`ok — ${waiting} mailed together`, 'ok — nothing waits'])
  expect(mail.sent).toHaveLength(1)
  const { html } = mail.sent[0]!.body as { html: string }
  expect(html.match(/<li>דנה \d+ &lt;b&gt;<\/li>/g)).toHaveLength(waiting)
})

// The plan has over 600,000 characters with its price at the end, and only 200 are kept. The name
// is cut by whole characters: 199 letters and one emoji, which is not split although it takes two
// units of a string's `length`.
test('long fields are cut before anything else reads them', async () => {
  const plan_label = `${'ליווי '.repeat(100_000)}300 ₪`
  const { id } = await sent({ full_name: `${'ד'.repeat(199)}😀😀`, phone: '0505550101', plan_label })
  const { full_name, plan_label: plan } = await row(id)
  expect([full_name, plan.length]).toEqual([`${'ד'.repeat(199)}😀`, 200])
})

// The number has nine digits, one too few. A blank phone is trimmed to nothing and counts as not
// given, so it passes even without a mail address.
test('a mistyped phone number is refused only if there is no mail address', async () => {
  const mistyped = { full_name: 'שחר', phone: '052-555 040' }
  expect(await send(mistyped)).toEqual({ status: 400, body: { error: 'מספר טלפון לא תקין' } })
  expect((await send({ ...mistyped, email: 'shahar@example.test' })).status).toBe(200)
  expect((await send({ ...mistyped, phone: ' ' })).status).toBe(200)
})

test('refuses a missing name, endless answers, invalid JSON and anything but POST, and stores nothing', async () => {
  const count = async () => (await db.sql`select count(*)::int as n from intake_forms`)[0]!.n
  const before = await count()
  expect(await send({ full_name: '  ' })).toEqual({ status: 400, body: { error: 'שם מלא הוא שדה חובה' } })
  // 50,000 Hebrew letters take 100,000 bytes in UTF-8, above the limit of 95,000. Counted in
  // characters they would pass.
  const answers = { 'ספר על עצמך': 'א'.repeat(50_000) }
  expect(await send({ full_name: 'שחר', answers })).toMatchObject({ status: 413 })
  // Parsing this would take half a second, during which the server answers nobody else.
  const tiny = Object.fromEntries(Array.from({ length: 20_000 }, (_, i) => [`question ${i}`, '']))
  // These answers also exceed the byte limit, which would give 413. The 400 shows that they are
  // refused earlier.
  expect(await send({ full_name: 'שחר', answers: tiny })).toMatchObject({ status: 400 })
  expect((await fetch(`${server.url}/functions/v1/intake-form`)).status).toBe(405)
  // Even this error needs the header, or a browser would hide the answer from the site's page.
  const broken = await fetch(`${server.url}/functions/v1/intake-form`, { method: 'POST', body: 'שלום' })
  expect([broken.status, broken.headers.get('access-control-allow-origin')]).toEqual([500, '*'])
  expect(await count()).toBe(before)
})

// The number must stand before the sign. 1499.905 is rounded to whole hundredths, and 10,000,000
// is itself already too much.
test.each([
  ['ליווי 3 חודשים — 2,100 ₪', 2100],
  ['1499.905₪', 1499.91],
  ['₪ 300', null],
  ['ליווי חודשי', null],
  ['9,999,999 ₪', 9_999_999],
  ['10,000,000 ₪', null],
])('%s costs %s', (plan, amount) => expect(amountIn(plan)).toBe(amount))
