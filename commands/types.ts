/**
 * `npm run types`: generates the client library's types for the database's tables and procedures, and the amounts that
 * pages show. With `--check` it writes nothing, and fails if a file doesn't match the migrations.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import postgres from 'postgres'
import { readNames } from '../backend/data/catalogue.ts'
import { amountsOf, typesOf } from '../backend/data/types.ts'
import { migrate } from '../backend/database/migrate.ts'
import { temporaryDatabase } from '../backend/database/temporary.ts'

const root = fileURLToPath(new URL('..', import.meta.url))

let isStale = false
for (const [name, text] of Object.entries(await filesOfMigrations())) {
  const file = join(root, name)
  const formatted = execFileSync(`${root}node_modules/.bin/biome`, ['format', `--stdin-file-path=${file}`], {
    input: text,
    encoding: 'utf8',
  })
  if (!process.argv.includes('--check')) {
    writeFileSync(file, formatted)
  } else if (readFileSync(file, 'utf8') !== formatted) {
    console.error(`${name} does not match the migrations. Run: npm run types`)
    isStale = true
  }
}
process.exit(isStale ? 1 : 0)

/** Reads from a temporary database, because the one in use may not match the migrations. */
async function filesOfMigrations(): Promise<Record<string, string>> {
  const database = await temporaryDatabase('types')
  const sql = postgres(database.url, { max: 1, onnotice: () => {} })
  try {
    await migrate(sql)
    const [row] = await sql`select amounts()`
    return {
      'backend/client/schema.ts': typesOf(await readNames(sql)),
      'domain/amounts.ts': amountsOf(row!.amounts),
    }
  } finally {
    await sql.end()
    await database.drop()
  }
}
