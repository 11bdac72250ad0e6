/**
 * Checks for programs that npm can't install: PostgreSQL, and browsers for the tests. Installs missing ones when run as
 * root on Debian or Ubuntu. Otherwise prints how to install them.
 */
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { programs } from '../backend/database/programs.ts'

export function preparePostgres() {
  if (process.env.DATABASE_URL || programs()) return
  install('PostgreSQL 15 or newer', 'postgresql', () => programs() !== null)
}

export function prepareChromium() {
  if (!chromium()) {
    install('Chromium', 'chromium', () => !!chromium())
    aptInstall('chromium-headless-shell') // only Debian has this package
  }
  // Without an emoji font, every emoji in a failed test's screenshot is an empty box.
  const emoji = spawnSync('fc-list', [':lang=und-zsye', 'family'], { encoding: 'utf8' }).stdout
  if (hasApt() && emoji === '') aptInstall('fonts-noto-color-emoji')
}

const WEBKIT = ['webkit2gtk-driver', 'xvfb']

/** WebKit is the engine of Safari and of the browsers on iPhones. Without it, the other tests still run. */
export const hasWebKit = () => !!onPath('WebKitWebDriver') && !!onPath('Xvfb')

export function prepareWebKit() {
  if (hasWebKit() || !hasApt()) return
  console.log('Installing WebKit …')
  const failure = aptInstall(...WEBKIT)
  if (!hasWebKit()) console.error(failure)
}

/** Says at the end of a test run that WebKit was missing. */
export function tellIfWithoutWebKit() {
  if (hasWebKit()) return
  console.log(
    `\nThe tests in WebKit, Safari's engine, were skipped. To install it on Debian or Ubuntu: sudo apt-get install ${WEBKIT.join(' ')}`,
  )
}

/** The browser for the tests: the one in CHROMIUM, or the first one installed. */
export const chromium = () =>
  process.env.CHROMIUM || onPath('chromium') || onPath('chromium-browser') || onPath('google-chrome')

/** Chromium without a user interface, which needs half the processor time. It can't show notifications. */
export const chromiumShell = () => process.env.CHROMIUM || onPath('chromium-headless-shell') || chromium()

function install(what: string, name: string, isThere: () => boolean) {
  if (hasApt()) {
    console.log(`Installing ${what} …`)
    const failure = aptInstall(name)
    if (isThere()) return
    console.error(failure)
  }
  console.error(`${what} is missing. On Debian 12, Ubuntu 24.04 and newer: sudo apt-get install ${name}`)
  process.exit(1)
}

let isUpdated = false

/** Installs packages. Returns the error message, or an empty text. */
function aptInstall(...names: string[]): string {
  if (!isUpdated) apt('update')
  isUpdated = true
  return apt('install', '-y', '--no-install-recommends', ...names)
}

/** How long to wait for apt's lock, in ms. A machine that has just started may be installing its own updates. */
const TIMEOUT = 10 * 60_000

function apt(...words: string[]): string {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive', LC_ALL: 'C' }
  for (const until = Date.now() + TIMEOUT; ; spawnSync('sleep', ['2'])) {
    const { status, stderr } = spawnSync('apt-get', ['-qq', ...words], { env, encoding: 'utf8' })
    if (status === 0) return ''
    const isBusy = /\block\b.*(held by|another process)/.test(stderr)
    if (!isBusy || Date.now() > until) return stderr.trim()
  }
}

const hasApt = () => process.getuid?.() === 0 && !!onPath('apt-get')

function onPath(name: string): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return folders.map((folder) => join(folder, name)).find((file) => existsSync(file))
}
