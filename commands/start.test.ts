/** Tests that `npm start` shuts down cleanly when a service manager stops it. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { chmod, mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import type { ExampleAccount } from '../example/example.ts'

// The signal reaches the command twice, once directly through the process group and once passed on
// by run.mjs, so this also covers the guard in `withShutdown` that ignores the second one.
test('after a stop signal to the process group, a running upload finishes and no process is left', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'stopping-'))
  await chmod(folder, 0o755) // the user who runs PostgreSQL needs access
  const env = { ...process.env, DATA_DIR: folder, DATABASE_URL: '', PORT: '0', NODE_ENV: 'development' }
  // `detached` puts run.mjs and its children into a process group of their own, so a kill with the
  // negative pid reaches all of them but not the test runner.
  const system = spawn(process.execPath, ['commands/run.mjs', 'start'], { env, detached: true })
  // Listens from the beginning, because an exit that happens before the listener is added would be
  // missed, and the wait would never end.
  const ended = once(system, 'exit')
  try {
    const url = await addressIn(system.stdout)
    const accounts: ExampleAccount[] = JSON.parse(await readFile(join(folder, 'accounts.json'), 'utf8'))
    const { email, password } = accounts.find(({ role }) => role === 'senior')!
    const signedIn = await fetch(`${url}/auth/v1/sign-in`, {
      method: 'POST',
      body: JSON.stringify({ email, password }),
    })
    const { access_token } = await signedIn.json()

    // Keeps the upload open across the signal: it is sent after half a second, and the last 1000
    // bytes follow 1.5 s later. A server that dropped open requests on SIGTERM would fail the
    // `fetch`.
    async function* film() {
      yield Buffer.alloc(1000)
      await wait(500)
      process.kill(-system.pid!, 'SIGTERM')
      await wait(1500)
      yield Buffer.alloc(1000)
    }
    const answer = await fetch(`${url}/storage/v1/files/coach-assets/${email}/film.mp4`, {
      method: 'POST',
      headers: { authorization: `Bearer ${access_token}`, 'content-type': 'video/mp4' },
      body: Readable.toWeb(Readable.from(film())),
      duplex: 'half',
    } as RequestInit)
    expect([answer.status, await answer.json()]).toEqual([200, { path: `${email}/film.mp4` }])
    expect(await ended).toEqual([0, null])
    expect(existsSync(join(folder, 'postgres', 'PG_VERSION'))).toBe(true)
    // PostgreSQL deletes this file when it shuts down in order, so a leftover would mean that it
    // was killed or still runs.
    expect(existsSync(join(folder, 'postgres', 'postmaster.pid'))).toBe(false)
  } finally {
    if (system.exitCode === null) process.kill(-system.pid!, 'SIGTERM')
    await ended
    await rm(folder, { recursive: true, force: true })
  }
}, 120_000)

/**
 * Collects the output, because the address may arrive in a later part than the first. If the
 * output ends first, the promise fails with all the text so far; once the address is found, that
 * late failure has no effect.
 */
function addressIn(output: NodeJS.ReadableStream): Promise<string> {
  let text = ''
  return new Promise((found, failed) => {
    output.on('data', (part) => {
      text += part
      const [address] = /http:\/\/localhost:\d+/.exec(text) ?? []
      if (address) found(address)
    })
    output.on('end', () => failed(new Error(`The system did not start: ${text}`)))
  })
}
