/*
 * Runs the storage routes in-process through `app.request`, against a test database and a
 * temporary data folder. The tests share one database, folder and settings object, and what they
 * upload stays for those that follow. They therefore use their own paths, or compare the disk with
 * its state before. They check statuses, headers and bodies, and also the names on disk, because a
 * refusal or replacement must leave no stray file behind.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Hono } from 'hono'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type TestDatabase, testDatabase } from '../../tests/database.ts'
import { addPeople, coach, deputy, otherCoach, owner, trainee } from '../../tests/people.ts'
import { signInAs } from '../../tests/sign-in.ts'
import type { Backend } from '../backend.ts'
import { readSettings } from '../settings.ts'
import { clearRemoved } from './removed.ts'
import { storageRoutes } from './routes.ts'

let db: TestDatabase
let backend: Backend
let app: Hono
let dataDir: string

beforeAll(async () => {
  db = await testDatabase()
  await addPeople(db)
  dataDir = await mkdtemp(join(tmpdir(), 'storage-test-'))
  // With only `DATA_DIR` set, `readSettings` generates the three secrets into `secrets.json` in
  // the temporary folder, and the quota is the default 10 GB. The routes keep a reference to this
  // settings object, so a test can change a value after `app` is built.
  backend = { settings: readSettings({ DATA_DIR: dataDir }), sql: db.sql }
  app = storageRoutes(backend)
})
afterAll(async () => {
  await db.close()
  await rm(dataDir, { recursive: true })
})

/**
 * The first upload creates the `files` folder, so a missing folder counts as empty. Names ending
 * in `.part` are listed too, which reveals partial uploads that were not discarded.
 */
const filesOnDisk = () => readdir(join(dataDir, 'files')).catch(() => [])

/** The caller: an email address, or the server. */
const as = async (who: string) =>
  `Bearer ${who === 'server' ? backend.settings.serverKey : await signInAs(backend, who)}`

/**
 * The path goes into the URL as it is: callers encode it themselves and may append `?overwrite`.
 */
const upload = async (who: string, path: string, body: BodyInit = 'x', type = 'image/png') =>
  app.request(`/storage/v1/files/${path}`, {
    method: 'POST',
    body,
    headers: { authorization: await as(who), 'content-type': type },
  })

const post = async (who: string, path: string, body: object) =>
  app.request(`/storage/v1/${path}`, {
    method: 'POST',
    body: JSON.stringify(body),
    headers: { authorization: await as(who) },
  })

test('a body photo needs a signed link, and only people who may see the trainee get one', async () => {
  expect((await upload(trainee, `body-photos/${trainee}/1_0.jpg`, 'front', 'image/jpeg')).status).toBe(200)
  const sign = (who: string) => post(who, 'sign/body-photos', { path: `${trainee}/1_0.jpg`, seconds: 3600 })

  const statuses = await Promise.all(
    [trainee, coach, owner, otherCoach, deputy].map(async (who) => (await sign(who)).status),
  )
  // Refused callers get 404, not 403: the route selects the row as the caller, and a row that the
  // rules hide looks like one that doesn't exist.
  expect(statuses).toEqual([200, 200, 200, 404, 404])

  const { url } = await (await sign(coach)).json()
  // The request carries no authorization, because the ticket in the link is enough.
  const photo = await app.request(`${url}?t=5`)
  expect(await photo.text()).toBe('front')
  expect(photo.headers.get('content-type')).toBe('image/jpeg')

  const [, ticket = ''] = url.split('/signed/')
  const [id, until, signature] = ticket.split('.')
  // A later expiry and another file's id, each with the old signature, must both fail, as must a
  // ticket without its other parts.
  const forged = [
    `${id}.${Number(until) + 9}.${signature}`,
    `${crypto.randomUUID()}.${until}.${signature}`,
    id,
    '',
  ]
  for (const other of forged) expect((await app.request(`/storage/v1/signed/${other}`)).status).toBe(404)
  // The row exists, but the public route doesn't look it up, because the bucket isn't open.
  expect((await app.request(`/storage/v1/public/body-photos/${trainee}/1_0.jpg`)).status).toBe(404)
  // Whole numbers from 1 to 3600 are accepted; the path is valid, so the 400 comes from `seconds`.
  for (const seconds of [-1, 3601, null]) {
    const { status } = await post(trainee, 'sign/body-photos', { path: `${trainee}/1_0.jpg`, seconds })
    expect(status, String(seconds)).toBe(400)
  }
})

test('body photos work for a trainee with a Hebrew email address', async () => {
  const dana = 'דנה@דוגמה.ישראל'
  await db.sql`insert into clients ${db.sql({ email: dana, coach_email: coach, coaching_start: '2026-12-01', coaching_end: '2027-12-01' })}`
  const path = `${dana}/1_0.jpg`
  // Only the URL needs encoding. `encodeURI` keeps the slash that separates the folder, and the
  // route decodes the rest to the same path that is signed below as plain JSON.
  expect((await upload(dana, `body-photos/${encodeURI(path)}`, 'front')).status).toBe(200)
  const { url } = await (await post(dana, 'sign/body-photos', { path, seconds: 60 })).json()
  expect(await (await app.request(url)).text()).toBe('front')
})

test('a refused upload leaves neither a row nor a file', async () => {
  const before = await filesOnDisk()
  // One byte over the 5 MB limit of `coach-assets`.
  const large = new Uint8Array(5 * 1024 * 1024 + 1)
  const streamed = () => new Blob([large]).stream() // sends no content length
  // The 403s come from the row rules, the 400s from parsing the URL. In the climbing path,
  // `%2e%2e%2f` is decoded only after the URL is split at its slashes, so one part becomes `../…`.
  // The path is joined and split again for the check, which then finds the `..`.
  const cases: [string, Response, number][] = [
    ['another trainee', await upload(otherCoach, `body-photos/${trainee}/2.jpg`), 403],
    ['a foreign folder', await upload(trainee, `client-files/messages/${coach}/2.png`), 403],
    ['the folder of the public forms', await upload(trainee, 'client-files/intake/2.pdf'), 403],
    ['no such bucket', await upload(coach, 'elsewhere/2.png'), 400],
    ['a broken name', await upload(coach, `coach-assets/${coach}/%zz.png`), 400],
    ['a prototype for a bucket', await upload(coach, 'constructor/2.png'), 400],
    ['a path that climbs', await upload(coach, `coach-assets/${coach}/%2e%2e%2f${otherCoach}/logo.png`), 400],
    ['a name in Hebrew', await upload(coach, `coach-assets/${coach}/${encodeURIComponent('לוגו')}.png`), 400],
    ['too large', await upload(coach, `coach-assets/${coach}/logo.png`, large), 413],
    [
      'too large on arrival',
      await app.request(`/storage/v1/files/coach-assets/${coach}/logo.png`, {
        method: 'POST',
        body: streamed(),
        headers: { authorization: await as(coach) },
        duplex: 'half',
      } as RequestInit),
      413,
    ],
  ]
  expect(cases.map(([name, { status }]) => [name, status])).toEqual(
    cases.map(([name, , status]) => [name, status]),
  )
  expect(await cases[0]![1].json()).toEqual({ code: '42501', message: 'אין הרשאה לשמור קובץ כאן' })
  expect(await filesOnDisk()).toEqual(before)
  // `x.png` without a folder would be a 400, so the 401 shows that the caller is identified before
  // the path is checked.
  expect(
    (await app.request('/storage/v1/files/coach-assets/x.png', { method: 'POST', body: 'x' })).status,
  ).toBe(401)
})

test('a file is replaced only with `?overwrite`, and the old one is deleted from disk', async () => {
  const logo = `coach-assets/${coach}/logo.png`
  const read = async () => (await app.request(`/storage/v1/public/${logo}?t=1&v=2`)).text()
  await upload(coach, logo, 'old')
  const count = (await filesOnDisk()).length

  expect((await upload(coach, logo, 'new')).status).toBe(409)
  expect(await read()).toBe('old')
  expect((await upload(coach, `${logo}?overwrite`, 'new')).status).toBe(200)
  expect(await read()).toBe('new')
  // A replacement is stored under a new id, so the count stays equal only if the old file was
  // deleted.
  expect((await filesOnDisk()).length).toBe(count)

  const cover = `coach-assets/${coach}/cover.png?overwrite`
  // Uploads that all find the path free try to insert, and the unique path lets one through. The
  // others retry once, and their update then finds the row.
  const both = await Promise.all(['a', 'b', 'c'].map((text) => upload(coach, cover, text)))
  expect(both.map(({ status }) => status)).toEqual([200, 200, 200])

  const message = `client-files/messages/${trainee}/1_a.pdf`
  await upload(trainee, message, 'mine')
  // The update matches no row that this trainee may change, so the insert follows and meets the
  // taken path, on the retry as well. Hence 409 even with `?overwrite`.
  expect((await upload(trainee, `${message}?overwrite`, 'changed')).status).toBe(409)
})

test('no uploaded file can run scripts in the pages’ origin', async () => {
  const dress = async (type: string) => {
    const path = `client-files/intake/${type.replace(/\W/g, '-')}`
    await upload('server', path, '<script>alert(1)</script>', type)
    const { headers } = await app.request(`/storage/v1/public/${path}`)
    expect(headers.get('x-content-type-options')).toBe('nosniff')
    expect(headers.get('content-security-policy')).toContain('sandbox')
    return `${headers.get('content-disposition')?.split(';')[0] ?? 'shown'} ${headers.get('content-type')}`
  }
  expect(await dress('image/png')).toBe('shown image/png')
  expect(await dress('audio/webm;codecs=opus')).toBe('shown audio/webm')
  expect(await dress('application/pdf')).toBe('shown application/pdf')
  expect(await dress('image/svg+xml')).toBe('attachment image/svg+xml')
  // The last type is invalid because of its space and is already stored as
  // `application/octet-stream`. The others keep their type in the row and lose it when served.
  for (const type of [
    'text/html',
    'text/javascript',
    'text/css',
    'application/xhtml+xml',
    'image/png text/html',
  ]) {
    expect(await dress(type)).toBe('attachment application/octet-stream')
  }
})

test('the row rules are checked before a file is uploaded', async () => {
  let read = 0
  const endless = () =>
    new ReadableStream({
      pull(body) {
        read += 1
        body.enqueue(new Uint8Array(64 * 1024))
      },
    })
  const send = async (who: string, path: string) => {
    // The declared length is under the 50 MB limit, so the refusal has to come from the row rules.
    // Receiving the body first would take about 800 chunks of 64 KB before the limit stopped it.
    const headers = { authorization: await as(who), 'content-length': '5000000' }
    const request = { method: 'POST', headers, body: endless(), duplex: 'half' } as RequestInit
    const { status } = await app.request(`/storage/v1/files/${path}`, request)
    return status
  }
  await upload(trainee, `client-files/messages/${trainee}/taken.png`)
  expect(await send(otherCoach, `body-photos/${trainee}/3.jpg`)).toBe(403)
  expect(await send(trainee, `client-files/messages/${trainee}/taken.png`)).toBe(409)
  expect(read).toBeLessThan(5) // streams read a little ahead
})

test('an account’s storage quota also holds for simultaneous uploads', async () => {
  const { settings } = backend
  const [row] = await db.sql`select sum(size)::int from storage.files where owner_email = ${coach}`
  const usual = settings.storagePerAccount
  // Leaves room for two files of 1000 bytes: a third would make 3000, over the 2500.
  settings.storagePerAccount = row!.sum + 2500
  const send = async (who: string, number: number) => {
    // The declared length is what gets reserved. Without it, the bucket's whole limit of 5 MB
    // would be, and no upload would fit.
    const headers = { authorization: await as(who), 'content-length': '1000' }
    const film = `/storage/v1/files/coach-assets/coach-exercises/full-${who}-${number}.mp4`
    return app.request(film, { method: 'POST', headers, body: new Uint8Array(1000) })
  }
  const answers = await Promise.all([1, 2, 3, 4, 5].map((number) => send(coach, number)))
  // Fewer than two may pass, because each upload reserves its bytes before it checks the sum. If
  // all five have reserved, the first check sees 5000 and refuses.
  expect(answers.filter(({ status }) => status === 200).length).toBeLessThanOrEqual(2)
  const refused = answers.find(({ status }) => status === 413)
  expect(await refused!.json()).toMatchObject({
    code: 'full',
    message: expect.stringContaining('נגמר המקום'),
  })
  expect((await send(otherCoach, 1)).status).toBe(200) // another coach has a separate quota
  settings.storagePerAccount = usual
  expect((await send(coach, 6)).status).toBe(200)
})

test('a video player gets the range it requests', async () => {
  const film = `client-files/set-videos/${trainee}/1_0.mp4`
  // Each digit equals its offset, so the text of an answer shows which bytes were sent.
  await upload(trainee, film, '0123456789', 'video/mp4')
  const part = async (range: string, more = {}) => {
    const answer = await app.request(`/storage/v1/public/${film}`, { headers: { range, ...more } })
    return [answer.status, answer.headers.get('content-range'), await answer.text()]
  }
  expect(await part('bytes=2-4')).toEqual([206, 'bytes 2-4/10', '234'])
  expect(await part('bytes=7-')).toEqual([206, 'bytes 7-9/10', '789'])
  expect(await part('bytes=-3')).toEqual([206, 'bytes 7-9/10', '789'])
  // An end beyond the file is cut to the last byte, 9, but a start at 10 is past the end and gets
  // 416.
  expect(await part('bytes=8-99')).toEqual([206, 'bytes 8-9/10', '89'])
  expect(await part('bytes=10-')).toEqual([416, 'bytes */10', ''])
  expect(await part('bytes=0-1,4-5')).toEqual([200, null, '0123456789'])
  // The tag doesn't match the file's id, so the whole file is sent and a player can't join parts
  // of two versions.
  expect(await part('bytes=2-4', { 'if-range': '"older"' })).toEqual([200, null, '0123456789'])
})

test('deleting a row also deletes its file', async () => {
  const before = (await filesOnDisk()).length
  await upload('server', 'client-files/a/1.png')
  await db.sql`delete from storage.files where path = 'a/1.png'` // as when an account is deleted
  // Deleting the row with SQL leaves the file on disk until this call works through
  // `storage.removed`.
  await clearRemoved(backend)
  expect((await filesOnDisk()).length).toBe(before)
})
