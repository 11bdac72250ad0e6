/** Programs that npm cannot bring: PostgreSQL, and a browser for the tests. Root gets them installed, others are told. */
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { programs } from '../backend/database/programs.ts'

export function preparePostgres() {
  if (process.env.DATABASE_URL || programs()) return
  install('PostgreSQL 15 or newer', 'postgresql', () => programs() !== null)
}

/** The browser that the tests drive: CHROMIUM, or the first one found. */
export function prepareChromium(): string {
  if (!chromium()) install('Chromium', 'chromium', () => !!chromium())
  // Without a font for them, every emoji on a picture of a failed test is an empty box.
  const emoji = spawnSync('fc-list', [':lang=und-zsye', 'family'], { encoding: 'utf8' }).stdout
  if (isRoot() && onPath('apt-get') && emoji === '') aptInstall('fonts-noto-color-emoji')
  return chromium()!
}

function chromium(): string | undefined {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  return onPath('chromium') ?? onPath('chromium-browser') ?? onPath('google-chrome')
}

function install(what: string, name: string, isThere: () => boolean) {
  if (isRoot() && onPath('apt-get')) {
    console.log(`Installing ${what} …`)
    aptInstall(name)
    if (isThere()) return
  }
  console.error(`${what} is missing. On Debian 12, Ubuntu 24.04 and newer: sudo apt-get install ${name}`)
  process.exit(1)
}

function aptInstall(name: string) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const apt = (...words: string[]) => spawnSync('apt-get', ['-qq', ...words], { env, encoding: 'utf8' })
  apt('update')
  const done = apt('install', '-y', '--no-install-recommends', name)
  if (done.status !== 0) console.error(done.stderr.trim())
}

const isRoot = () => process.getuid?.() === 0

function onPath(name: string): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return folders.map((folder) => join(folder, name)).find((file) => existsSync(file))
}
