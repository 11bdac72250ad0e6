/** Once per test run: a PostgreSQL server, and in it a migrated template that each test file copies. */
import postgres from 'postgres'
import type { TestProject } from 'vitest/node'
import { temporaryCluster, withDatabase } from '../backend/database/cluster.ts'
import { migrate } from '../backend/database/migrate.ts'

declare module 'vitest' {
  export interface ProvidedContext {
    postgres: { url: string; template: string }
  }
}

export default async function setup(project: TestProject) {
  const cluster = process.env.DATABASE_URL
    ? { url: process.env.DATABASE_URL, stop: async () => {} }
    : await temporaryCluster()
  const template = `test_${process.pid}_${Date.now().toString(36)}`
  const admin = postgres(cluster.url, { max: 1, onnotice: () => {} })
  await admin`create database ${admin(template)}`
  const sql = postgres(withDatabase(cluster.url, template), { max: 1, onnotice: () => {} })
  try {
    await migrate(sql)
  } finally {
    await sql.end()
  }
  project.provide('postgres', { url: cluster.url, template })
  return async () => {
    await admin`drop database if exists ${admin(template)} with (force)`
    await admin.end()
    await cluster.stop()
  }
}
