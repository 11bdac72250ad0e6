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

export function prepareBrowsers() {
  if (!chromium()) install('Chromium', 'chromium', () => !!chromium())
  for (const { name, packages, isThere } of FURTHER_BROWSERS) {
    if (isThere() || !hasApt()) continue
    console.log(`Installing ${name} …`)
    const failure = aptInstall(...packages)
    if (!isThere()) console.error(failure)
  }
  // Without an emoji font, every emoji in a failed test's screenshot is an empty box.
  const emoji = spawnSync('fc-list', [':lang=und-zsye', 'family'], { encoding: 'utf8' }).stdout
  if (hasApt() && emoji === '') aptInstall('fonts-noto-color-emoji')
}

/** The browser for tests that need a complete one: the one in CHROMIUM, or the first one installed. */
export const chromium = () =>
  process.env.CHROMIUM || onPath('chromium') || onPath('chromium-browser') || onPath('google-chrome')

/** Chromium without a user interface, which needs half the processor time. It can't show notifications. */
export const chromiumShell = () => process.env.CHROMIUM || onPath('chromium-headless-shell')

/** WebKit is the engine of Safari and of the browsers on iPhones. */
export const hasWebKit = () => !!onPath('WebKitWebDriver') && !!onPath('Xvfb')

/** Browsers that the tests can do without. */
const FURTHER_BROWSERS = [
  {
    name: 'Chromium’s headless shell',
    packages: ['chromium-headless-shell'],
    isThere: () => !!chromiumShell(),
    without: 'The tests ran in the complete Chromium, which needs twice the processor time.',
  },
  {
    name: 'WebKit',
    packages: ['webkit2gtk-driver', 'xvfb'],
    isThere: hasWebKit,
    without: 'The tests in WebKit, Safari’s engine, were skipped.',
  },
]

/** Says at the end of a test run which browsers were missing. */
export function tellMissingBrowsers() {
  for (const { packages, isThere, without } of FURTHER_BROWSERS) {
    if (isThere()) continue
    console.log(`\n${without} To install it on Debian or Ubuntu: sudo apt-get install ${packages.join(' ')}`)
  }
}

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
