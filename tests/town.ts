/**
 * A whole copy of the system for end-to-end tests: a database with the example's people, and the server with the built
 * pages.
 */
import { cp, mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import postgres from 'postgres'
import { migrate } from '../backend/database/migrate.ts'
import { type TemporaryDatabase, temporaryDatabase } from '../backend/database/temporary.ts'
import { type Server, startServer } from '../backend/server.ts'
import { readSettings, type Settings } from '../backend/settings.ts'
import { fillLibraries } from '../commands/libraries.ts'
import { type ExampleAccount, fillExample } from '../example/example.ts'

/** What a server runs on, and what is left when it stops. */
interface Installation {
  database: TemporaryDatabase
  /** Accounts, secrets, mail and files. */
  folder: string
}

export interface Town extends Server {
  settings: Settings
  accounts: ExampleAccount[]
  /** Returns the account of the first person with this role. */
  account(role: string): ExampleAccount
}

const newFolder = () => mkdtemp(join(tmpdir(), 'town-'))

const settingsOf = ({ database, folder }: Installation) =>
  readSettings({ DATA_DIR: folder, DATABASE_URL: database.url })

/** Without `server`, the database gets a server of its own, or uses the one in DATABASE_URL. */
export async function install(server?: string): Promise<Installation> {
  const installation = {
    database: await temporaryDatabase('town', server ? { server, name: 'template1' } : undefined),
    folder: await newFolder(),
  }
  const sql = postgres(installation.database.url, { max: 4, connection: { jit: 'off' }, onnotice: () => {} })
  await migrate(sql)
  await fillLibraries(sql)
  await fillExample(sql, settingsOf(installation))
  await sql.end()
  return installation
}

/** Identifies an installation for another process. */
export interface Original {
  database: Pick<TemporaryDatabase, 'server' | 'name'>
  folder: string
  /** The day on which the example was filled, "YYYY-MM-DD". */
  day: string
}

/** Copies an installation, much faster than `install`. Nobody may be connected to the original at that time. */
export async function copyOf({ database, folder }: Omit<Original, 'day'>): Promise<Installation> {
  const copy = { database: await temporaryDatabase('town', database), folder: await newFolder() }
  await cp(folder, copy.folder, { recursive: true })
  return copy
}

export async function remove({ database, folder }: Installation): Promise<void> {
  await database.drop()
  await rm(folder, { recursive: true, force: true })
}

/** Starts no scheduled jobs: tests call the job under test themselves. */
export async function openTown(installation: Installation): Promise<Town> {
  const settings = { ...settingsOf(installation), port: 0 }
  const server = await startServer(settings, 'dist', { timetable: false })
  settings.siteUrl = server.url
  const file = join(installation.folder, 'accounts.json')
  const accounts: ExampleAccount[] = JSON.parse(await readFile(file, 'utf8'))
  return {
    ...server,
    settings,
    accounts,
    account(role) {
      const found = accounts.find((account) => account.role === role)
      if (!found) throw new Error(`The example has no ${role}`)
      return found
    },
  }
}
