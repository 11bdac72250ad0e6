/**
 * `npm test`: first checks types, style and build, which fail fastest. Then runs the rule tests (Vitest) and the road
 * tests (Playwright) in parallel, because road tests mostly wait for pages. With arguments, such as
 * `npm test -- sign-in`, it builds the pages and runs only the road tests whose file names match.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { buildPages } from './build.ts'
import { prepareBrowsers, preparePostgres, tellMissingBrowsers } from './system.ts'

/**
 * The running test programs, each in its own process group. After one SIGINT they close their browsers and databases.
 * A second signal, or one of another kind, would end them without that cleanup.
 */
const running = new Set<ChildProcess>()
let isStopped = false
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => {
    if (!running.size) process.exit(1)
    if (!isStopped) for (const { pid } of running) process.kill(-pid!, 'SIGINT')
    isStopped = true
  })
}

preparePostgres()
prepareBrowsers()

const words = process.argv.slice(2)
if (words.length) {
  await buildPages()
  // Matches the file name only. A plain word could match the project's own path, and so run all tests.
  const options = words.findIndex((word) => word.startsWith('-'))
  const names = options < 0 ? words : words.slice(0, options)
  const roads = [...names.map((word) => `/tests/[^/]*${word}`), ...words.slice(names.length)]
  const code = await outcome('playwright', 'test', ...roads)
  tellMissingBrowsers()
  process.exit(code)
}

const started = Date.now()
await Promise.all([
  step('tsc', '--noEmit'),
  step('biome', 'check', '--error-on-warnings'),
  step('tsx', 'commands/types.ts', '--check'),
  buildPages(),
])

const reports = {
  rules: join(tmpdir(), `rules-${process.pid}.json`),
  roads: join(tmpdir(), `roads-${process.pid}.json`),
}
process.env.PLAYWRIGHT_JSON_OUTPUT_FILE = reports.roads
const testRules = (...files: string[]) =>
  toldAfterwards(
    'vitest',
    'run',
    ...files,
    '--maxWorkers=25%', // of the processors; the road tests use the others
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${reports.rules}`,
  )
const results = await Promise.all([testRules(), outcome('playwright', 'test', '--reporter=list,json')])

const rules = read(reports.rules)
const { suites = [], stats: roads } = read(reports.roads)
const retried = suites.flatMap(passedOnRetry)
let failedRules = failuresIn(rules)
// Like road tests, rule tests get a second try, because a busy machine may fail one.
if (failedRules) {
  results[0] = await testRules(...failedFiles(rules))
  const again = read(reports.rules)
  failedRules = failuresIn(again)
  const cured = failedFiles(rules).filter((file) => !failedFiles(again).includes(file))
  retried.push(...cured.map((file) => relative('', file)))
}
const passed = (rules.numTotalTests ?? 0) - failedRules + (roads?.expected ?? 0) + (roads?.flaky ?? 0)
const failed = failedRules + (roads?.unexpected ?? 0)
tellMissingBrowsers()
if (retried.length) console.log(['\nPassed only on the second try:', ...retried].join('\n  '))
console.log(`\n${Math.round((Date.now() - started) / 1000)} s`)
console.log(`${passed} passed, ${failed} failed`)
process.exit(results.every((code) => code === 0) ? 0 : 1)

interface Report {
  numTotalTests?: number
  numFailedTests?: number
  testResults?: { name: string; status: string }[]
  stats?: { expected: number; unexpected: number; flaky: number }
  suites?: Suite[]
}

/** A file with end-to-end tests, or a `describe` in it. */
interface Suite {
  specs: { title: string; file: string; line: number; tests: { status: string }[] }[]
  suites?: Suite[]
}

function read(file: string): Report {
  if (!existsSync(file)) return {}
  const report = JSON.parse(readFileSync(file, 'utf8'))
  rmSync(file)
  return report
}

function passedOnRetry({ specs, suites = [] }: Suite): string[] {
  const flaky = specs.filter(({ tests }) => tests.some(({ status }) => status === 'flaky'))
  return [
    ...flaky.map(({ title, file, line }) => `tests/${file}:${line} ${title}`),
    ...suites.flatMap(passedOnRetry),
  ]
}

function failedFiles({ testResults = [] }: Report): string[] {
  return testResults.filter(({ status }) => status === 'failed').map(({ name }) => name)
}

/** Returns how many tests failed. A file that can't be loaded has no tests, and counts as one. */
function failuresIn(rules: Report): number {
  return Math.max(rules.numFailedTests ?? 0, failedFiles(rules).length)
}

function outcome(program: string, ...words: string[]): Promise<number> {
  return ended(spawn(`node_modules/.bin/${program}`, words, { stdio: 'inherit', detached: true }))
}

/** Runs a program and prints its output at the end, so that it doesn't mix with that of the other tests. */
async function toldAfterwards(program: string, ...words: string[]): Promise<number> {
  const child = spawn(`node_modules/.bin/${program}`, words, {
    stdio: ['ignore', 'pipe', 'pipe'],
    detached: true,
  })
  const output: Buffer[] = []
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (part) => output.push(part))
  const code = await ended(child)
  process.stdout.write(Buffer.concat(output))
  return code
}

function ended(child: ChildProcess): Promise<number> {
  running.add(child)
  return new Promise((done) => {
    child.on('close', (code) => {
      running.delete(child)
      if (isStopped && !running.size) process.exit(1)
      done(code ?? 1)
    })
  })
}

async function step(program: string, ...words: string[]) {
  const code = await outcome(program, ...words)
  if (code !== 0) process.exit(code)
}
