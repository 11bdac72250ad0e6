/** `npm run psql`: opens the database of the copy that runs on this data folder. */
import { spawn } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { clusterUrl } from '../backend/database/cluster.ts'

const record = join(process.env.DATA_DIR || '.data', 'postgres.json')
const url =
  process.env.DATABASE_URL ||
  (existsSync(record) ? clusterUrl(JSON.parse(readFileSync(record, 'utf8'))) : undefined)
if (!url) {
  console.error(`No database found: DATABASE_URL is not set in this shell, and ${resolve(record)} is not there.
Set DATABASE_URL or DATA_DIR as for the server, or start a first copy: npm start`)
  process.exit(1)
}
// In the environment, so that the password does not show in the list of processes.
const address = new URL(url)
const env = {
  ...process.env,
  PGHOST: address.hostname,
  PGPORT: address.port || '5432',
  PGUSER: decodeURIComponent(address.username),
  PGPASSWORD: decodeURIComponent(address.password),
  PGDATABASE: address.pathname.slice(1),
}
// Ctrl-C is psql's: it ends a question that takes too long, not the visit.
process.on('SIGINT', () => {})
const psql = spawn('psql', process.argv.slice(2), { stdio: 'inherit', env })
psql.on('error', (error) => {
  console.error(`psql could not be started: ${error.message}`)
  process.exit(1)
})
psql.on('exit', (code) => process.exit(code ?? 1))
