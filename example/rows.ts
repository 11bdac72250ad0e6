import type { ISql as Sql } from 'postgres'

/** Adds all rows in one statement. Columns missing in the first row keep their defaults. */
export async function addRows(sql: Sql, table: string, rows: readonly object[]) {
  if (!rows[0]) return
  const columns = sql(Object.keys(rows[0]))
  await sql`insert into ${sql(table)} (${columns}) select ${columns}
    from json_populate_recordset(null::${sql(table)}, ${JSON.stringify(rows)}::text::json)`
}

/** Sets the caller for the database's procedures from here on. An empty address means nobody. */
export const signIn = (sql: Sql, email: string) => sql`select set_config('request.email', ${email}, true)`
