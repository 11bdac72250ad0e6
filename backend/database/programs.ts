/** Finds PostgreSQL's command-line programs, and runs them as a user who may do so. */
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

const OLDEST = 15

/** Returns the folder of the newest installed version, or null if none is new enough. */
export function programs(): string | null {
  const packages = '/usr/lib/postgresql'
  const versions = existsSync(packages) ? readdirSync(packages).map(Number) : []
  const packaged = versions.filter((version) => version >= OLDEST).sort((a, b) => b - a)
  const [other = '', version = ''] = pgConfig('--bindir', '--version')
  const elsewhere = Number(/\d+/.exec(version)) >= OLDEST ? [other] : []
  const folders = [...packaged.map((version) => `${packages}/${version}/bin`), ...elsewhere]
  return folders.find((folder) => existsSync(join(folder, 'initdb'))) ?? null
}

const pgConfig = (...questions: string[]): string[] =>
  (spawnSync('pg_config', questions, { encoding: 'utf8' }).stdout ?? '').trim().split('\n')

/** Returns the user to run PostgreSQL as if this process is root, because PostgreSQL refuses to run as root. */
export async function ordinaryUser(): Promise<{ uid: number; gid: number } | null> {
  if (process.getuid?.() !== 0) return null
  for (const name of ['postgres', 'nobody']) {
    const line = (await readFile('/etc/passwd', 'utf8')).split('\n').find((row) => row.startsWith(`${name}:`))
    if (line) return { uid: Number(line.split(':')[2]), gid: Number(line.split(':')[3]) }
  }
  throw new Error('PostgreSQL does not run as root, and there is no user "postgres" to run it.')
}

/**
 * Runs a program and waits for its `exit` event. `close` may never come, because a server that it started can keep the
 * pipes open. It has its own process group, so that a signal to ours doesn't interrupt it halfway.
 */
export async function runProgram(name: string, args: string[]) {
  const folder = programs()
  if (!folder) throw new Error(`PostgreSQL ${OLDEST} or newer is not installed.`)
  const command = join(folder, name)
  const user = await ordinaryUser()
  return new Promise<void>((done, failed) => {
    const child = spawn(command, args, {
      ...user,
      cwd: '/',
      env: { ...process.env, LC_ALL: 'C.UTF-8' },
      stdio: ['ignore', 'ignore', 'pipe'],
      detached: true,
    })
    let text = ''
    child.stderr.on('data', (part) => (text += part))
    child.on('error', failed)
    child.on('exit', (code) =>
      code === 0 ? done() : failed(new Error(text.trim() || `${command} ended with ${code}`)),
    )
  })
}
