/** `npm run psql`: opens the database of the running copy in a SQL shell. */
import { spawn } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { clusterUrl } from '../backend/database/cluster.ts'

const record = join(process.env.DATA_DIR || '.data', 'postgres.json')
const url =
  process.env.DATABASE_URL ||
  (existsSync(record) ? clusterUrl(JSON.parse(readFileSync(record, 'utf8'))) : undefined)
if (!url) {
  console.error(`No database found: DATABASE_URL is not set in this shell, and ${resolve(record)} does not exist.
Set DATABASE_URL or DATA_DIR to the server's value, or start a new copy: npm start`)
  process.exit(1)
}
// Passed in the environment, because arguments would show the password in the process list.
const address = new URL(url)
const env = {
  ...process.env,
  PGHOST: address.hostname,
  PGPORT: address.port || '5432',
  PGUSER: decodeURIComponent(address.username),
  PGPASSWORD: decodeURIComponent(address.password),
  PGDATABASE: address.pathname.slice(1),
}
// Ignores Ctrl-C, because in psql it cancels the running query, not the session.
process.on('SIGINT', () => {})
const psql = spawn('psql', process.argv.slice(2), { stdio: 'inherit', env })
psql.on('error', (error) => {
  console.error(`psql could not be started: ${error.message}`)
  process.exit(1)
})
psql.on('exit', (code) => process.exit(code ?? 1))
