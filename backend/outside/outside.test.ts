import { mkdtemp, readdir, readFile, rm, stat } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { readSettings } from '../settings.ts'
import { outsideOf } from './outside.ts'
import { standIns } from './stand-ins.ts'

const dataDir = await mkdtemp(join(tmpdir(), 'outside-test-'))
afterAll(() => rm(dataDir, { recursive: true }))

const notice = {
  include_subscription_ids: ['1'],
  headings: { he: 'א', en: 'א' },
  contents: { he: 'ב', en: 'ב' },
}

test('a stand-in records its requests and answers as configured', async () => {
  const settings = readSettings({ DATA_DIR: dataDir })
  const { bot } = standIns(settings)
  const send = async () => (await outsideOf(settings).bot('sendMessage', { text: 'היי' })).status

  bot.next({ status: 400 })
  bot.next({ unreachable: true })
  // Replies given to `next` are used once each, in order, and before the lasting one: 400, then a
  // failed call, then 202 for both calls that follow.
  bot.always({ after: 50, status: 202 })
  expect(await send()).toBe(400)
  await expect(send()).rejects.toThrow('fetch failed')
  const start = performance.now()
  expect([await send(), await send()]).toEqual([202, 202])
  // Two calls in a row wait 50 ms each, about 100 ms together. The lower limit leaves room for
  // inexact timers.
  expect(performance.now() - start).toBeGreaterThan(95)
  // The call that failed is recorded too, which makes four.
  expect(bot.sent.map(({ body }) => body)).toEqual(Array(4).fill({ text: 'היי' }))
  bot.reset()
  expect([await send(), bot.sent.length]).toEqual([200, 1])
})

test('a service with a key is called at its own address, and in production one without a key is never called', async () => {
  const asked: [string | undefined, string | undefined, string | undefined][] = []
  const service = createServer(({ url, headers }, answer) => {
    asked.push([url, headers.authorization, headers['x-api-key'] as string])
    answer.end('{}')
  })
  // Port 0 lets the system pick a free port, so the address is known only once the server listens.
  const address = await new Promise<string>((done) =>
    service.listen(0, () => done(`http://localhost:${(service.address() as { port: number }).port}`)),
  )
  const urls = {
    ANTHROPIC_URL: address,
    ONESIGNAL_URL: address,
    RESEND_URL: address,
    TG_URL: address,
    OPEN_DATA_URL: address,
  }
  const keys = { ANTHROPIC_API_KEY: 'a', ONESIGNAL_REST_KEY: 'b', RESEND_API_KEY: 'c', TG_BOT_TOKEN: 'd' }
  const askAll = async (env: Record<string, string>) => {
    const outside = outsideOf(readSettings({ DATA_DIR: dataDir, NODE_ENV: 'production', ...urls, ...env }))
    const mail = { to: 'a@example.test', subject: '', html: '' }
    const answers = [
      outside.ai('{}'),
      outside.push(notice),
      outside.mail(mail),
      outside.bot('sendMessage', {}),
    ]
    // `push` returns a delivery and not a response, so the number of devices that accepted stands
    // in its place: 0 without a key, 1 with one.
    const told = (await Promise.all(answers)).map((answer) =>
      'taken' in answer ? answer.taken.length : answer.status,
    )
    return [outside.has('push'), ...told]
  }
  expect(await askAll({})).toEqual([false, 503, 0, 503, 503])
  expect(asked).toEqual([])
  expect(await askAll(keys)).toEqual([true, 200, 1, 200, 200])
  const openData = { resource_id: '1', limit: '1000', offset: '0', fields: 'name' }
  // No key is passed here: for open data, the configured address itself counts as the key.
  await outsideOf(readSettings({ DATA_DIR: dataDir, NODE_ENV: 'production', ...urls })).openData(openData)
  // Sorted, because the calls of `askAll` run at the same time and may arrive in any order. The
  // bot's token is part of the path, so "d" gives `/botd/`.
  expect(asked.sort()).toEqual([
    ['/api/3/action/datastore_search?resource_id=1&limit=1000&offset=0&fields=name', undefined, undefined],
    ['/api/v1/notifications', 'Key b', undefined],
    ['/botd/sendMessage', undefined, undefined],
    ['/emails', 'Bearer c', undefined],
    ['/v1/messages', undefined, 'a'],
  ])
  service.close()
})

test('a trial copy prints mail with its links, and saves it so that only the server’s user can read it', async () => {
  const print = vi.spyOn(console, 'log').mockImplementation(() => {})
  const settings = readSettings({ DATA_DIR: dataDir })
  const html = '<a href="https://site/login?a=1&amp;b=2">כניסה</a>'
  await outsideOf(settings).mail({ to: '../dana@example.test', subject: 'כניסה', html })
  expect(print.mock.calls.join()).toContain('https://site/login?a=1&b=2')
  print.mockRestore()
  const [name] = await readdir(join(dataDir, 'outbox'))
  expect(await readFile(join(dataDir, 'outbox', name!), 'utf8')).toBe(html)
  // The mask keeps the permission bits of the group and of others, which must all be off.
  expect((await stat(join(dataDir, 'outbox'))).mode & 0o077).toBe(0)
})

test('a reply configured for one kind of request is kept until such a request comes', async () => {
  const settings = readSettings({ DATA_DIR: dataDir })
  const { ai } = standIns(settings)
  const ask = async (content: string) => {
    const answer = await outsideOf(settings).ai(JSON.stringify({ messages: [{ role: 'user', content }] }))
    return answer.ok ? ((await answer.json()).content[0].text as string) : answer.status
  }
  ai.next({ spoil: 'empty', of: 'menu' })
  ai.next({ status: 529, of: 'plan', body: {} })
  // A request of neither kind gets the usual answer and uses up neither reply. The next one takes
  // the 529, although the reply for menus was configured first.
  expect(await ask('שלום')).toMatch(/^היי/)
  expect(await ask('אתה מערכת בניית תוכניות האימון של הפלטפורמה.')).toBe(529)
  expect(await ask('אתה VODADAZER ID')).toBe('[]')
  ai.always({ spoil: 'refused', of: 'menu' })
  expect(await ask('החזר שוב את אותו תפריט')).toMatch(/^אשמח/)
  expect(await ask('שלום')).toMatch(/^היי/)
})
