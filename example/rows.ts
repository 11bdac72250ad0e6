import type { ISql as Sql } from 'postgres'

/** Adds the rows in one statement, however many. Columns that the first one does not name keep their defaults. */
export async function addRows(sql: Sql, table: string, rows: readonly object[]) {
  if (!rows[0]) return
  const columns = sql(Object.keys(rows[0]))
  await sql`insert into ${sql(table)} (${columns}) select ${columns}
    from json_populate_recordset(null::${sql(table)}, ${JSON.stringify(rows)}::text::json)`
}

/** Whom the database's procedures take for their caller from here on; nobody, when the address is empty. */
export const signIn = (sql: Sql, email: string) => sql`select set_config('request.email', ${email}, true)`
