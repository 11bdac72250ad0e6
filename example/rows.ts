import type { ISql } from 'postgres'

/** Adds the rows in one statement, however many. Columns that the first one does not name keep their defaults. */
export async function addRows(sql: ISql, table: string, rows: readonly object[]) {
  if (!rows[0]) return
  const columns = sql(Object.keys(rows[0]))
  await sql`insert into ${sql(table)} (${columns}) select ${columns}
    from json_populate_recordset(null::${sql(table)}, ${JSON.stringify(rows)}::text::json)`
}
