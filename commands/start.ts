/** `npm start`: prepares everything a fresh clone lacks, and starts the server. */
import { shareAssets } from '../backend/assets.ts'
import { localCluster } from '../backend/database/cluster.ts'
import { type Server, startServer } from '../backend/server.ts'
import { settingsWarnings } from '../backend/warnings.ts'
import { buildPages } from './build.ts'
import { prepareDatabase, printAccounts, printFailure, settingsAtStart } from './prepare.ts'
import { preparePostgres } from './system.ts'

const settings = settingsAtStart()
const warnings = settingsWarnings(settings)
preparePostgres()

const cluster = settings.databaseUrl ? null : localCluster(settings.dataDir)
let server: Server | undefined
let ending: Promise<void> | undefined
// A signal may come twice, and the second one must not interrupt the shutdown.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => end(0))

try {
  const pages = buildPages().then(() => shareAssets(settings.dataDir, 'dist'))
  const [doubts] = await Promise.all([database(), pages])
  server = await startServer(settings, 'dist')
  console.log(`\n  ${server.url}\n`)
  for (const warning of [...warnings, ...doubts]) console.error(`  ${warning}`)
  if (settings.development) printAccounts(settings)
} catch (error) {
  if (!ending) {
    printFailure(error)
    await end(1)
  }
}

async function database(): Promise<string[]> {
  if (cluster) settings.databaseUrl = (await cluster).url
  return prepareDatabase(settings)
}

/** Stops whatever has been started so far, and exits. */
function end(code: number): Promise<void> {
  ending ??= stopAll(code)
  return ending
}

async function stopAll(code: number) {
  await server?.stop()
  await (await cluster?.catch(() => null))?.stop()
  process.exit(code)
}
