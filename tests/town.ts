/**
 * A whole copy of the system: a new database with the example's people, and the server with the built
 * pages. The roads in a real browser start from it, and so does `commands/try.ts`.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import postgres from 'postgres'
import { temporaryCluster, withDatabase } from '../backend/database/cluster.ts'
import { migrate } from '../backend/database/migrate.ts'
import { type Server, startServer } from '../backend/server.ts'
import { readSettings, type Settings } from '../backend/settings.ts'
import { type ExampleAccount, fillExample } from '../example/example.ts'

export interface Town extends Server {
  settings: Settings
  accounts: ExampleAccount[]
  /** The account of the first person with this role. */
  account(role: string): ExampleAccount
}

export interface TownOptions {
  /** Keeps accounts, mail and files there; without it, in a folder that goes with the town. */
  folder?: string
  port?: number
  pages?: string
}

export async function startTown({ folder, port = 0, pages = 'dist' }: TownOptions = {}): Promise<Town> {
  const dataDir = folder ?? (await mkdtemp(join(tmpdir(), 'town-')))
  const cluster = process.env.DATABASE_URL
    ? { url: process.env.DATABASE_URL, stop: async () => {} }
    : await temporaryCluster()
  const name = `town_${process.pid}_${Date.now().toString(36)}`
  const admin = postgres(cluster.url, { max: 1, onnotice: () => {} })
  await admin`create database ${admin(name)}`

  const settings = readSettings({ DATA_DIR: dataDir, DATABASE_URL: withDatabase(cluster.url, name) })
  settings.port = port
  const sql = postgres(settings.databaseUrl, { max: 4, onnotice: () => {} })
  await migrate(sql)
  const accounts = await fillExample(sql, settings)
  await sql.end()

  const server = await startServer(settings, pages)
  settings.siteUrl = server.url
  return {
    ...server,
    settings,
    accounts,
    account(role) {
      const found = accounts.find((account) => account.role === role)
      if (!found) throw new Error(`The example has no ${role}`)
      return found
    },
    async stop() {
      await server.stop()
      await admin`drop database if exists ${admin(name)} with (force)`
      await admin.end()
      await cluster.stop()
      if (!folder) await rm(dataDir, { recursive: true, force: true })
    },
  }
}
