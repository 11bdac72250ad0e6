/** A database for one piece of work, on the server named in DATABASE_URL or else on one that goes with it. */
import postgres from 'postgres'
import { temporaryCluster, withDatabase } from './cluster.ts'

export interface TemporaryDatabase {
  /** The server that it lies on, and its name there. */
  server: string
  name: string
  url: string
  drop(): Promise<void>
}

let count = 0

/** Empty, or a copy of another one to which nobody is connected. */
export async function temporaryDatabase(
  purpose: string,
  original?: Pick<TemporaryDatabase, 'server' | 'name'>,
): Promise<TemporaryDatabase> {
  const given = original?.server ?? process.env.DATABASE_URL
  const cluster = given ? null : await temporaryCluster()
  const server = given || cluster!.url
  const name = `${purpose}_${process.pid}_${++count}_${Date.now().toString(36)}`
  const admin = postgres(server, { max: 1, onnotice: () => {} })
  await admin`create database ${admin(name)} template ${admin(original?.name ?? 'template1')}`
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
