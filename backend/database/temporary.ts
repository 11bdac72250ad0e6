/** Creates temporary databases, on the server in DATABASE_URL or else on a temporary server. */
import postgres from 'postgres'
import { temporaryCluster, withDatabase } from './cluster.ts'

export interface TemporaryDatabase {
  /** The URL of the PostgreSQL server. */
  server: string
  name: string
  url: string
  drop(): Promise<void>
}

let count = 0

/**
 * Creates an empty database, or a copy of `original`. PostgreSQL copies a database only while nobody is connected. It
 * copies the files, which takes half as long as writing their pages to its log.
 */
export async function temporaryDatabase(
  purpose: string,
  original?: Pick<TemporaryDatabase, 'server' | 'name'>,
): Promise<TemporaryDatabase> {
  const given = original?.server ?? process.env.DATABASE_URL
  const cluster = given ? null : await temporaryCluster()
  const server = given || cluster!.url
  const name = `${purpose}_${process.pid}_${++count}_${Date.now().toString(36)}`
  const admin = postgres(server, { max: 1, onnotice: () => {} })
  await admin`create database ${admin(name)} template ${admin(original?.name ?? 'template1')} strategy file_copy`
  return {
    server,
    name,
    url: withDatabase(server, name),
    async drop() {
      await admin`drop database if exists ${admin(name)} with (force)`
      await admin.end()
      await cluster?.stop()
    },
  }
}
