/** Programs that npm cannot bring: PostgreSQL, and a browser for the tests. Root gets them installed, others are told. */
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export function preparePostgres() {
  if (process.env.DATABASE_URL) return
  if (!postgresVersion()) install('PostgreSQL 15 or newer', ['postgresql'], () => !!postgresVersion())
  // The database's own timetable is welcome but not needed: without it the server keeps the times.
  const version = postgresVersion()
  if (version && isRoot() && !existsSync(`/usr/lib/postgresql/${version}/lib/pg_cron.so`)) {
    aptInstall([`postgresql-${version}-cron`])
  }
}

/** The browser that the tests drive: CHROMIUM, or the first one found. */
export function prepareChromium(): string {
  if (!chromium()) install('Chromium', ['chromium'], () => !!chromium())
  return chromium()!
}

function chromium(): string | undefined {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  return onPath('chromium') ?? onPath('chromium-browser') ?? onPath('google-chrome')
}

function postgresVersion(): number | undefined {
  const folder = '/usr/lib/postgresql'
  const packaged = existsSync(folder) ? readdirSync(folder).map(Number) : []
  const usable = packaged.filter((version) => version >= 15 && existsSync(`${folder}/${version}/bin/initdb`))
  if (usable.length) return Math.max(...usable)
  const other = spawnSync('pg_config', ['--version'], { encoding: 'utf8' }).stdout ?? ''
  const version = Number(other.match(/\d+/)?.[0])
  return version >= 15 && onPath('initdb') ? version : undefined
}

function install(what: string, packages: string[], isThere: () => boolean) {
  if (isRoot() && onPath('apt-get')) {
    console.log(`Installing ${what} …`)
    aptInstall(packages)
    if (isThere()) return
  }
  console.error(`${what} is missing. On Debian or Ubuntu: sudo apt-get install ${packages.join(' ')}`)
  process.exit(1)
}

function aptInstall(packages: string[]) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const apt = (...words: string[]) => spawnSync('apt-get', ['-qq', ...words], { env, encoding: 'utf8' })
  apt('update')
  const done = apt('install', '-y', '--no-install-recommends', ...packages)
  if (done.status !== 0) console.error(done.stderr.trim())
}

const isRoot = () => process.getuid?.() === 0

function onPath(name: string): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return folders.map((folder) => join(folder, name)).find((file) => existsSync(file))
}
