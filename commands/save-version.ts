/**
 * `npm run save-version`: stores a full database of this version in `tests/version-1.0.0.sql.gz`, from which upgrades are
 * tested: a few rows of each table, with its rules and rights. Don't run it once somebody has an installation.
 */
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import postgres from 'postgres'
import { roni } from '../example/coaches.ts'
import { addAnyRow, columnsOf } from '../tests/any-table.ts'
import { deviceOf } from '../tests/people.ts'
import { install, remove } from '../tests/town.ts'

const example = await install()
const sql = postgres(example.database.url, { max: 1, onnotice: () => {} })
await deviceOf({ sql }, roni)
const columns = await columnsOf(sql)
await sql.begin(async (sql) => {
  await sql`set local session_replication_role = replica` // no trigger runs
  for (const name of new Set(columns.map(({ place }) => place))) {
    const [table] = await sql`select count(*)::int as rows, exists (
      select from pg_constraint where confrelid = ${name}::regclass) as is_referred_to from ${sql.unsafe(name)}`
    const { rows, is_referred_to } = table!
    if (rows > 4 && !is_referred_to)
      await sql.unsafe(`delete from ${name} where ctid not in (select ctid from ${name} limit 4)`)
    if (!rows && name !== 'private.fillings') await addAnyRow(sql, columns, name, {})
  }
})
const [{ owner }] = await sql<[{ owner: string }]>`select current_user as owner`
await sql.end()

const dump = execFileSync('pg_dump', ['--no-owner', example.database.url], {
  encoding: 'utf8',
  maxBuffer: 2 ** 28,
})
// Another server may have another owner, and another version of psql may not know \restrict.
const local = new RegExp(`^(\\\\(un)?restrict .*|.* (FROM|TO) ${owner};)\n`, 'gm')
const file = fileURLToPath(new URL('../tests/version-1.0.0.sql.gz', import.meta.url))
writeFileSync(file, gzipSync(dump.replace(local, ''), { level: 9 }))
await remove(example)
