/** Runs once per test run: creates a migrated database, which each test file copies. */
import postgres from 'postgres'
import type { TestProject } from 'vitest/node'
import { migrate } from '../backend/database/migrate.ts'
import { temporaryDatabase } from '../backend/database/temporary.ts'

declare module 'vitest' {
  export interface ProvidedContext {
    migrated: { server: string; name: string }
  }
}

export default async function setup(project: TestProject) {
  const { server, name, url, drop } = await temporaryDatabase('migrated')
  const sql = postgres(url, { max: 1, onnotice: () => {} })
  await migrate(sql).finally(() => sql.end())
  project.provide('migrated', { server, name })
  return drop
}
