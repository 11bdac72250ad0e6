/**
 * `npm run save-version`: stores a full database of this version in `tests/version-1.0.0.sql.gz`, from which upgrades are
 * tested: a few rows of each table, with its rules and rights. Don't run it once somebody has an installation.
 */
import { execFileSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import postgres from 'postgres'
import { addAnyRow, columnsOf } from '../tests/any-table.ts'
import { install, remove } from '../tests/town.ts'

const file = fileURLToPath(new URL('../tests/version-1.0.0.sql.gz', import.meta.url))
const example = await install()
const sql = postgres(example.database.url, { max: 1, onnotice: () => {} })
const [first] = await sql`select id as account_id, current_user as owner from identity.accounts`
const columns = await columnsOf(sql)
await sql.begin(async (sql) => {
  await sql`set local session_replication_role = replica` // no trigger runs
  const tables = await sql`
    select oid::regclass::text as name, exists (select from pg_constraint where confrelid = pg_class.oid) as is_referred_to
    from pg_class where oid::regclass::text = any (${columns.map(({ place }) => place)})`
  for (const { name, is_referred_to } of tables) {
    const [{ rows }] = (await sql.unsafe(`select count(*)::int as rows from ${name}`)) as [{ rows: number }]
    if (rows > 4 && !is_referred_to)
      await sql.unsafe(`delete from ${name} where ctid not in (select ctid from ${name} limit 4)`)
    if (!rows && name !== 'private.fillings')
      await addAnyRow(
        sql,
        columns,
        name,
        name === 'identity.sessions' ? { account_id: first!.account_id } : {},
      )
  }
})
await sql.end()
// Another server may have another owner, and another version of psql may not know \restrict.
const others = `^\\\\(un)?restrict | (FROM|TO) ${first!.owner};$`
execFileSync('sh', [
  '-c',
  'pg_dump --no-owner "$0" | grep -vE "$1" | gzip -9n > "$2"',
  example.database.url,
  others,
  file,
])
await remove(example)
