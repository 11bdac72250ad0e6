/**
 * `npm run types`: generates the client library's types for the database's tables and procedures. With `--check` it
 * writes nothing, and fails if the file doesn't match the migrations.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import postgres from 'postgres'
import { readNames } from '../backend/data/catalogue.ts'
import { typesOf } from '../backend/data/types.ts'
import { migrate } from '../backend/database/migrate.ts'
import { temporaryDatabase } from '../backend/database/temporary.ts'

const file = fileURLToPath(new URL('../backend/client/schema.ts', import.meta.url))
const biome = fileURLToPath(new URL('../node_modules/.bin/biome', import.meta.url))

const types = execFileSync(biome, ['format', `--stdin-file-path=${file}`], {
  input: await typesOfMigrations(),
  encoding: 'utf8',
})
if (!process.argv.includes('--check')) {
  writeFileSync(file, types)
} else if (readFileSync(file, 'utf8') !== types) {
  console.error('backend/client/schema.ts does not match the migrations. Run: npm run types')
  process.exit(1)
}

/** Reads the types from a temporary database, because the one in use may not match the migrations. */
async function typesOfMigrations(): Promise<string> {
  const database = await temporaryDatabase('types')
  const sql = postgres(database.url, { max: 1, onnotice: () => {} })
  try {
    await migrate(sql)
    return typesOf(await readNames(sql))
  } finally {
    await sql.end()
    await database.drop()
  }
}
