/** Startup steps that `npm start` and `npm run dev` share, and their messages for the operator. */
import postgres from 'postgres'
import { localCluster } from '../backend/database/cluster.ts'
import { migrate } from '../backend/database/migrate.ts'
import { readSettings, type Settings } from '../backend/settings.ts'
import { StartupError } from '../backend/startup-error.ts'
import { coachWarnings, foodWarnings } from '../backend/warnings.ts'
import { closeExample } from '../example/close.ts'
import { accountsFile, exampleAccountsIn, fillExample, isEmpty } from '../example/example.ts'
import { fillLibraries } from './libraries.ts'
import { preparePostgres } from './system.ts'

/**
 * Runs `work` with the address of the database, which may still be starting. On a signal, or when `work` fails, `stop` ends
 * what has been started so far, and the command exits.
 */
export async function withShutdown(
  settings: Settings,
  work: (databaseUrl: Promise<string>) => Promise<void>,
  stop: () => Promise<unknown>,
): Promise<void> {
  preparePostgres()
  const cluster = settings.databaseUrl ? null : localCluster(settings.dataDir)
  let isEnding = false
  async function end(code: number) {
    if (isEnding) return // a signal may come twice, and the second one must not interrupt the shutdown
    isEnding = true
    await stop()
    await (await cluster?.catch(() => null))?.stop()
    process.exit(code)
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => end(0))
  try {
    await work(cluster ? cluster.then(({ url }) => url) : Promise.resolve(settings.databaseUrl))
  } catch (error) {
    if (!isEnding) printFailure(error)
    await end(1)
  }
}

/** Migrates the database, and fills it if it is empty. Returns warnings for the operator. */
export async function prepareDatabase(settings: Settings): Promise<string[]> {
  const sql = postgres(settings.databaseUrl, { max: 4, connection: { jit: 'off' }, onnotice: () => {} })
  try {
    const applied = await migrate(sql, { forward: !settings.development })
    if (applied.length) console.log(`Database: ${applied.length} migrations applied.`)
    await fillLibraries(sql)
    if (!settings.development)
      return [
        ...(await closeExample(sql, settings)),
        ...(await coachWarnings(sql)),
        ...(await foodWarnings(sql)),
      ]
    if (await isEmpty(sql)) await fillExample(sql, settings)
    return []
  } finally {
    await sql.end()
  }
}

export function printAccounts(settings: Settings) {
  const accounts = exampleAccountsIn(settings)
  if (!accounts.length) return
  console.log(`  Example accounts (${accountsFile(settings)}):`)
  for (const { role, email, password } of accounts) {
    console.log(`  ${role.padEnd(14)} ${email.padEnd(34)} ${password}`)
  }
  console.log()
}

/** Returns the settings. Exits with a message if the data folder can't be accessed. */
export function settingsAtStart(): Settings {
  try {
    return readSettings()
  } catch (error) {
    printFailure(error)
    process.exit(1)
  }
}

/** Prints what to do about a failed start, or the error itself. */
export function printFailure(error: unknown) {
  console.error(adviceOn(error as NodeJS.ErrnoException) ?? error)
}

function adviceOn(error: NodeJS.ErrnoException): string | null {
  if (error instanceof StartupError) return `\n${error.message}`
  const { PORT = '3000', DATABASE_URL = '' } = process.env
  const server = URL.canParse(DATABASE_URL) ? new URL(DATABASE_URL).host : DATABASE_URL
  // Vite reports a taken port without the code.
  switch (/^Port \d+ is already in use/.test(error.message) ? 'EADDRINUSE' : error.code) {
    case 'EADDRINUSE':
      return `Port ${PORT} is taken. Choose another one: PORT=3001`
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
      return error.path
        ? `This user has no access to ${error.path}. The project's folder and DATA_DIR must belong to the user who runs the server.`
        : `This user may not listen on port ${PORT}. Choose one above 1023: PORT=3001`
    case 'ECONNREFUSED':
    case 'ENOTFOUND':
      return `PostgreSQL does not respond at ${server}, the server in DATABASE_URL.`
    case '28P01':
    case '28000':
      return `PostgreSQL at ${server} rejects the user or the password in DATABASE_URL.`
    case '3D000':
      return `PostgreSQL at ${server} has no database with the name in DATABASE_URL.`
    default:
      return null
  }
}
