/** `npm start`: everything that is needed, from an empty folder to an address that one can open. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import postgres from 'postgres'
import { type Cluster, localCluster } from '../backend/database/cluster.ts'
import { migrate } from '../backend/database/migrate.ts'
import { startServer } from '../backend/server.ts'
import { readSettings } from '../backend/settings.ts'
import { type ExampleAccount, fillExample, isEmpty } from '../example/example.ts'
import { buildPages } from './build.ts'
import { preparePostgres } from './system.ts'

const settings = readSettings()
preparePostgres()
const building = buildPages()

let cluster: Cluster | undefined
if (!settings.databaseUrl) {
  cluster = await localCluster(settings.dataDir)
  settings.databaseUrl = cluster.url
}
await prepareDatabase()
await building

const server = await startServer(settings, 'dist').catch(async (error) => {
  await cluster?.stop()
  console.error(
    error.code === 'EADDRINUSE'
      ? `Port ${settings.port} is taken. Choose another: PORT=3001 npm start`
      : error,
  )
  process.exit(1)
})
console.log(`\n  ${server.url}\n`)
printAccounts()

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, async () => {
    await server.stop()
    await cluster?.stop()
    process.exit(0)
  })
}

async function prepareDatabase() {
  const sql = postgres(settings.databaseUrl, { max: 4, onnotice: () => {} })
  try {
    // The database's timetable lives in one database of a server; without it ours keeps the times.
    await sql`create extension if not exists pg_cron`.catch(() => {})
    const applied = await migrate(sql)
    if (applied.length) console.log(`Database: ${applied.length} migrations applied.`)
    if (settings.development && (await isEmpty(sql))) {
      await fillExample(sql, settings)
    }
  } finally {
    await sql.end()
  }
}

function printAccounts() {
  const file = join(settings.dataDir, 'accounts.json')
  if (!existsSync(file)) return
  const accounts: ExampleAccount[] = JSON.parse(readFileSync(file, 'utf8'))
  console.log(`  Example accounts (${file}):`)
  for (const { role, email, password } of accounts) {
    console.log(`  ${role.padEnd(14)} ${email.padEnd(34)} ${password}`)
  }
  console.log()
}
