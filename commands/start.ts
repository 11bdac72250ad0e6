/** `npm start`: everything that is needed, from an empty folder to an address that one can open. */
import postgres from 'postgres'
import { Advice } from '../backend/advice.ts'
import { shareAssets } from '../backend/assets.ts'
import { localCluster } from '../backend/database/cluster.ts'
import { migrate } from '../backend/database/migrate.ts'
import { doubtsAbout, doubtsAboutCoaches, doubtsAboutFoods } from '../backend/doubts.ts'
import { type Server, startServer } from '../backend/server.ts'
import { readSettings } from '../backend/settings.ts'
import { closeExample } from '../example/close.ts'
import { accountsFile, exampleAccountsIn, fillExample, isEmpty } from '../example/example.ts'
import { buildPages } from './build.ts'
import { fillLibraries } from './libraries.ts'
import { preparePostgres } from './system.ts'

const settings = readSettings()
preparePostgres()

const cluster = settings.databaseUrl ? null : localCluster(settings.dataDir)
let server: Server | undefined
const doubts: string[] = []
let ending: Promise<void> | undefined
// The same signal may come twice, and the second one must not cut the end short.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => end(0))

try {
  await Promise.all([buildPages().then(() => shareAssets(settings.dataDir, 'dist')), prepareDatabase()])
  server = await startServer(settings, 'dist')
  console.log(`\n  ${server.url}\n`)
  for (const doubt of [...doubtsAbout(settings), ...doubts]) console.error(`  ${doubt}`)
  if (settings.development) printAccounts()
} catch (error) {
  if (!ending) {
    const advice = adviceOn((error as { code?: string }).code)
    console.error(advice ?? (error instanceof Advice ? `\n${error.message}` : error))
    await end(1)
  }
}

function adviceOn(code: string | undefined): string | null {
  if (code === 'EADDRINUSE') return `Port ${settings.port} is taken. Choose another: PORT=3001 npm start`
  if (code === 'ECONNREFUSED' || code === 'ENOTFOUND')
    return `No PostgreSQL answers at ${new URL(settings.databaseUrl).host}, which DATABASE_URL names.`
  return null
}

/** Whatever was reached by now, nothing of it goes on running. */
function end(code: number): Promise<void> {
  ending ??= stopAll(code)
  return ending
}

async function stopAll(code: number) {
  await server?.stop()
  await (await cluster?.catch(() => null))?.stop()
  process.exit(code)
}

async function prepareDatabase() {
  if (cluster) settings.databaseUrl = (await cluster).url
  const sql = postgres(settings.databaseUrl, { max: 4, connection: { jit: 'off' }, onnotice: () => {} })
  try {
    const applied = await migrate(sql)
    if (applied.length) console.log(`Database: ${applied.length} migrations applied.`)
    await fillLibraries(sql)
    if (!settings.development)
      doubts.push(
        ...(await closeExample(sql, settings)),
        ...(await doubtsAboutCoaches(sql)),
        ...(await doubtsAboutFoods(sql)),
      )
    else if (await isEmpty(sql)) await fillExample(sql, settings)
  } finally {
    await sql.end()
  }
}

function printAccounts() {
  const accounts = exampleAccountsIn(settings)
  if (!accounts.length) return
  console.log(`  Example accounts (${accountsFile(settings)}):`)
  for (const { role, email, password } of accounts) {
    console.log(`  ${role.padEnd(14)} ${email.padEnd(34)} ${password}`)
  }
  console.log()
}
