/** `npm start`: prepares everything a fresh clone lacks, and starts the server. */
import { shareAssets } from '../backend/assets.ts'
import { type Server, startServer } from '../backend/server.ts'
import { settingsWarnings } from '../backend/warnings.ts'
import { buildPages } from './build.ts'
import { prepareDatabase, printAccounts, settingsAtStart, withShutdown } from './prepare.ts'

const settings = settingsAtStart()
const warnings = settingsWarnings(settings)
/**
 * Stays undefined until the pages and the database are ready, so a signal during preparation finds
 * no server to stop.
 */
let server: Server | undefined

await withShutdown(
  settings,
  async (databaseUrl) => {
    const pages = buildPages().then(() => shareAssets(settings.dataDir, 'dist'))
    // The server starts only after both are done. If either fails, the error goes to
    // `withShutdown`, which prints it and exits with 1.
    const [doubts] = await Promise.all([database(databaseUrl), pages])
    server = await startServer(settings, 'dist')
    console.log(`\n  ${server.url}\n`)
    for (const warning of [...warnings, ...doubts]) console.error(`  ${warning}`)
    if (settings.development) printAccounts(settings)
  },
  async () => server?.stop(),
)

/**
 * Stores the address in the shared settings first, because `prepareDatabase` connects to the
 * address it finds there.
 */
async function database(url: Promise<string>): Promise<string[]> {
  settings.databaseUrl = await url
  return prepareDatabase(settings)
}
