/*
 * Runs `MemoryLimit` against real files in a temporary folder, and at the end a whole server over
 * raw sockets. Most tests build a small limit, send bodies that announce their size in
 * `content-length`, and hold either the work or the upload open, so that it is certain who has to
 * wait. Several then check that the `files` folder is empty, because a large body lies there from
 * its arrival until it is read or dropped.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, trainee } from '../tests/people.ts'
import { testServer } from '../tests/server.ts'
import { MB, refuseManyValues } from './body.ts'
import { MemoryLimit } from './large-bodies.ts'

/** In ms. A busy machine may be slow. */
const TIMEOUT = 20_000

test('large bodies wait for memory, in total and per person, and small bodies never wait', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'bodies-'))
  const limit = new MemoryLimit(10 * MB, 4 * MB)
  const atWork: string[] = []
  const finish: (() => void)[] = []
  const send = (person: string, megabytes: number) => {
    const body = ' '.repeat(megabytes * MB)
    const headers = { 'content-length': `${body.length}` }
    const request = new Request('http://server/', { method: 'POST', headers, body })
    return limit.run(request, { dataDir, person, longest: 12 * MB }, async (text) => {
      atWork.push(`${person} ${text.length / MB}`)
      // Keeps its room in the limit until the test calls the stored function.
      await new Promise<void>((done) => finish.push(done))
    })
  }
  // Dana's bodies are equally long, because either can arrive first.
  const sent = [send('dana', 3), send('dana', 3), send('dana', 0), send('uri', 12), send('noa', 3)]
  // Dana's own 4 MB admit one of her 3 MB bodies, and her empty one skips the limiters. Uri's 12
  // MB count as the share of 4, so 3 + 4 + 3 fill all 10 MB.
  await vi.waitFor(() => expect(atWork).toHaveLength(4), TIMEOUT)
  sent.push(send('ido', 1))
  // Ido is far below his own share, but the total is full. The pause gives his body time to start
  // if the limit wrongly let it.
  await wait(100)
  expect(atWork.toSorted()).toEqual(['dana 0', 'dana 3', 'noa 3', 'uri 12'])
  // Makes room for Dana's second body and Ido's, which add their own functions to `finish`. The
  // second loop calls the old ones again, which does nothing to a settled promise.
  for (const done of finish) done()
  await vi.waitFor(() => expect(atWork).toHaveLength(6), TIMEOUT)
  for (const done of finish) done()
  await Promise.all(sent)
  expect(await readdir(join(dataDir, 'files'))).toEqual([])
  await rm(dataDir, { recursive: true })
})

test('what a visitor sent is dropped if they leave while it waits', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'bodies-'))
  const limit = new MemoryLimit(MB, MB)
  const visitor = new AbortController()
  const done: string[] = []
  const send = (name: string, signal?: AbortSignal) => {
    const headers = { 'content-length': `${MB}` }
    const request = new Request('http://server/', { method: 'POST', headers, body: ' '.repeat(MB), signal })
    return limit.run(request, { dataDir, person: null }, async () => {
      done.push(name)
      // Holds the only megabyte until the other body is complete and queued, and only then lets
      // its sender leave. Leaving earlier would test a broken upload instead.
      await vi.waitFor(() => expect(limit).toHaveProperty('all.waiting', name === 'first' ? 1 : 0), TIMEOUT)
      visitor.abort()
    })
  }
  const first = send('first')
  // The first must be at work before the other is sent, or the other could take the room.
  await vi.waitFor(() => expect(done).toEqual(['first']), TIMEOUT)
  await expect(send('leaving', visitor.signal)).rejects.toMatchObject({ status: 400 })
  await first
  expect([done, await readdir(join(dataDir, 'files'))]).toEqual([['first'], []])
  await rm(dataDir, { recursive: true })
})

test('a large body that does not arrive in time is refused, and leaves no file', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'bodies-'))
  const headers = { 'content-length': `${MB}` }
  // A stream that neither delivers nor closes. Node demands `duplex` for a stream as body.
  const never = { method: 'POST', headers, body: new ReadableStream(), duplex: 'half' } as RequestInit
  const sending = new MemoryLimit(MB, MB).run(
    new Request('http://server/', never),
    { dataDir, person: null, patience: 50 },
    async () => {},
  )
  await expect(sending).rejects.toMatchObject({ status: 408 })
  expect(await readdir(join(dataDir, 'files'))).toEqual([])
  await rm(dataDir, { recursive: true })
})

test('a slow upload goes on while something of it arrives, and the oldest of very many makes room', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'bodies-'))
  const limit = new MemoryLimit(100 * MB, MB)
  const patient = { dataDir, person: null, patience: 60_000 }
  /** Sends an eighth of a body after the other, and then ends it or falls silent. */
  const send = (eighths: number, silence: number) => {
    let sent = 0
    const slow = new ReadableStream({
      async pull(body) {
        // With all eight parts sent the body is complete. With fewer, the promise that never
        // settles keeps it open and silent.
        if (sent === eighths) return eighths === 8 ? body.close() : new Promise(() => {})
        await wait(100)
        body.enqueue(new Uint8Array(MB / 8).fill(32))
        sent++
      },
    })
    const headers = { 'content-length': `${MB}` }
    const sending = { method: 'POST', headers, body: slow, duplex: 'half' } as RequestInit
    return limit
      .run(new Request('http://server/', sending), { ...patient, silence }, async (text) => text.length)
      .catch((error) => error.status)
  }
  // Eight parts take at least 800 ms, twice the permitted silence, but each part restarts that
  // timer. After two parts nothing restarts it, so the upload ends with 408.
  expect(await Promise.all([send(8, 400), send(2, 400)])).toEqual([MB, 408])
  const first = send(0, 60_000)
  // With the first, 501 visitors' uploads are arriving, one more than allowed. Each registers as
  // soon as `send` is called, so the first is the oldest.
  const others = Array.from({ length: 500 }, () => send(0, 2000))
  // The others end with 408 after 2 seconds of silence, so 429 can win only if the first was
  // pushed out.
  expect(await Promise.race([first, ...others])).toBe(429)
  await Promise.all(others)
  await rm(dataDir, { recursive: true })
})

test('an upload that hangs delays nothing else of the same person, and one that was cut off is refused', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'bodies-'))
  const limit = new MemoryLimit(MB, MB)
  const send = (body: BodyInit) => {
    const headers = { 'content-length': `${MB}` }
    const request = new Request('http://server/', {
      method: 'POST',
      headers,
      body,
      duplex: 'half',
    } as RequestInit)
    return limit.run(request, { dataDir, person: 'dana', patience: 2000 }, async (text) => text.length)
  }
  const hangs = send(new ReadableStream())
  // Both bodies are Dana's and either would fill the limit, so the second finishes first only if
  // an upload takes no room while it arrives.
  expect(await Promise.race([hangs.catch(() => 'the other first'), send(' '.repeat(MB))])).toBe(MB)
  // Half of the announced length arrives and the stream then ends without an error, so only
  // comparing the sizes reveals the loss.
  await expect(send(' '.repeat(MB / 2))).rejects.toMatchObject({ status: 400 })
  await expect(hangs).rejects.toMatchObject({ status: 408 })
  expect(await readdir(join(dataDir, 'files'))).toEqual([])
  await rm(dataDir, { recursive: true })
})

test('a body with millions of tiny values is refused, one with a long text is not', () => {
  expect(() => refuseManyValues(`[${'[],'.repeat(1_000_000)}[]]`)).toThrow('too many values')
  // These brackets never close, so parsing would fail with a different message.
  expect(() => refuseManyValues('['.repeat(1_000_000))).toThrow('too many values')
  expect(() => refuseManyValues(JSON.stringify({ photo: 'x'.repeat(10 * MB) }))).not.toThrow()
})

test('people who send slowly take nobody’s place', async () => {
  const db = await smallWorld()
  const server = await testServer(db.url)
  const sockets: ReturnType<typeof connect>[] = []
  /** Announces a large body, and sends only its first byte. */
  const sendSlowly = async (who: string, path: string, megabytes: number) => {
    const authorization = `Bearer ${await server.tokenOf(who)}`
    const socket = connect(Number(new URL(server.url).port))
    // Without a listener, a socket's error would be thrown as an uncaught exception.
    sockets.push(socket.on('error', () => {}))
    const headers = `authorization: ${authorization}\r\ncontent-length: ${Math.floor(megabytes * MB)}`
    socket.write(`POST ${path} HTTP/1.1\r\nhost: x\r\n${headers}\r\n\r\n{`)
  }
  try {
    const members = [trainee, otherTrainee, coach, otherCoach]
    // The 130 large uploads of guests exceed the 100 that may wait for memory, and 20 per member
    // exceed the 10 that one person may have at once. The bodies of 0.01 MB are small enough to
    // skip the limits.
    await Promise.all([
      ...Array.from({ length: 130 }, () => sendSlowly('guest', '/functions/v1/intake-form', 12)),
      ...Array.from({ length: 130 }, () => sendSlowly('guest', '/rest/v1/exercises/select', 0.01)),
      ...members.map((who) => sendSlowly(who, '/functions/v1/ai', 60)),
      ...members.flatMap((who) =>
        Array.from({ length: 20 }, () => sendSlowly(who, '/rest/v1/messages/insert', 3.9)),
      ),
    ])
    await wait(500)
    const long = 'x'.repeat(MB / 2)
    const bearer = { authorization: `Bearer ${server.settings.serverKey}` }
    const answers = Promise.all([
      fetch(`${server.url}/functions/v1/studio-punch`, { method: 'POST', headers: bearer }),
      server.post('guest', '/functions/v1/intake-form', { long }),
      server.post('guest', '/rest/v1/exercises/select', {}),
      server.post(deputy, '/functions/v1/ai', { long }),
      server.post(deputy, '/rest/v1/messages/select', { columns: ['id'], long }),
    ])
    const statuses = (await answers).map(({ status }) => status)
    // Other refusals are fine here, since the bodies needn't suit their routes. Only crowding and
    // server errors count.
    expect(statuses.filter((status) => status === 429 || status >= 500)).toEqual([])
  } finally {
    // Cuts the uploads off while the server still runs, so that it can remove their files. That
    // takes a moment, hence the repeated look.
    for (const socket of sockets) socket.destroy()
    const arriving = () => readdir(join(server.settings.dataDir, 'files'))
    await vi.waitFor(async () => expect(await arriving()).toEqual([]), TIMEOUT)
    await server.stop()
  }
})
