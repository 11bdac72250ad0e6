/** Fills any table, for tests that ask a question of all of them. */
import type { Sql, TransactionSql } from 'postgres'

export interface Column {
  place: string
  name: string
  type: string
  required: boolean
  /** The first allowed value, if a check constraint lists them. */
  sample: string | null
}

export const columnsOf = (sql: Sql) => sql<Column[]>`
  select attrelid::regclass::text as place, attname as name, typname as type,
         attnotnull and not atthasdef and attidentity = '' as required,
         (select substring(pg_get_constraintdef(oid) from '''([^'']+)''::text') from pg_constraint
          where conrelid = attrelid and conkey = array[attnum] and contype = 'c' limit 1) as sample
  from pg_attribute join pg_class on pg_class.oid = attrelid join pg_type on pg_type.oid = atttypid
  where relkind = 'r' and relnamespace::regnamespace::text in ('public', 'private', 'storage', 'identity')
    and attnum > 0 and not attisdropped
  order by 1, attnum`

let count = 0
const fill = ({ type, sample }: Column) => {
  if (type === 'uuid') return crypto.randomUUID()
  if (type === 'text') return sample ?? `somebody-${++count}@example.test`
  return sample ?? { date: '2026-01-01', timestamptz: '2026-01-01' }[type] ?? 1
}

/** Inserts a row with these values. Other required columns are filled, but foreign keys lead nowhere and no trigger runs. */
export async function addAnyRow(
  sql: TransactionSql,
  columns: Column[],
  place: string,
  values: Record<string, string>,
) {
  await sql`set local session_replication_role = replica`
  const needed = columns.filter((column) => column.place === place && column.required)
  const row = { ...Object.fromEntries(needed.map((column) => [column.name, fill(column)])), ...values }
  await sql`insert into ${sql.unsafe(place)} (${sql(Object.keys(row))}) select ${sql(Object.keys(row))}
    from json_populate_record(null::${sql.unsafe(place)}, ${JSON.stringify(row)}::text::json)`
}
