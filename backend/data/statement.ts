/**
 * Turns a client's query on a table into SQL. Names are taken from the catalogue and values are sent as parameters, so
 * no text from a request becomes SQL. PostgreSQL itself converts rows to JSON and back, so numbers stay numbers, dates
 * stay dates, and JSON documents are stored as they were sent.
 */
import { malformed, noSuchColumn, noSuchTable, Refusal } from '../refusal.ts'
import { type Names, quoted, type Table } from './catalogue.ts'

export interface Statement {
  text: string
  values: (string | null)[]
  /** The time limit, if it isn't that of its transaction. */
  timeLimit?: string
}

/** A query as the client sent it. Nothing in it has been checked. */
export interface ClientQuery {
  /** The columns to return. An empty list means all. If omitted, a change returns no rows. */
  columns?: unknown
  where?: unknown
  order?: unknown
  limit?: unknown
  rows?: unknown
  key?: unknown
  values?: unknown
  /** For a save that may arrive late, as described at `unlessNewer`. */
  follows?: unknown
}

const actions: Record<string, (table: Table, query: ClientQuery) => Statement[]> = {
  select: (table, query) => [select(table, query)],
  insert: (table, { rows, columns }) => insert(table, rows, columns),
  upsert: (table, { rows, columns, key, follows }) => insert(table, rows, columns, list(key, 'key'), follows),
  update: (table, query) => [update(table, query)],
  delete: (table, query) => [remove(table, query)],
}

/** Returns the SQL for a query: one statement, or several that must run in the same transaction. */
export function statementsFor(
  { tables }: Names,
  name: string,
  action: string,
  query: ClientQuery,
): Statement[] {
  const build = Object.hasOwn(actions, action) && actions[action]
  if (!build) throw malformed(`"${action}" can't be done with a table`)
  const table = tables.get(name)
  if (!table) throw noSuchTable(name)
  if (table.isView && action !== 'select')
    throw new Refusal(403, '42501', `permission denied for view ${name}`)
  return build(table, query)
}

function select(table: Table, { columns, where, order, limit }: ClientQuery): Statement {
  const values: Statement['values'] = []
  const text = [
    `select ${chosen(table, columns)} from ${named(table)} t`,
    where === undefined ? '' : conditions(table, where, values),
    order === undefined
      ? ''
      : `order by ${list(order, 'order')
          .map((one) => ordering(table, one))
          .join()}`,
    limit === undefined ? '' : `limit $${values.push(String(count(limit)))}::text::bigint`,
  ]
  return { text: asJson(text.filter(Boolean).join(' ')), values }
}

/**
 * Columns that a row omits get their defaults, so rows with different columns need separate statements.
 *
 * A response can get lost after its row was stored, and then the user's next press sends the row again. If the row has
 * the key of the first press (`entry`), the stored row stays unchanged and is returned again.
 */
function insert(
  table: Table,
  rows: unknown,
  columns: unknown,
  key?: unknown[],
  follows?: unknown,
): Statement[] {
  const groups: { sent: string; names: string[]; rows: object[] }[] = []
  for (const row of Array.isArray(rows) ? rows : [rows]) {
    const names = Object.keys(record(row))
    const sent = JSON.stringify(names)
    const last = groups.at(-1)
    if (last?.sent === sent) last.rows.push(row)
    else groups.push({ sent, names, rows: [row] })
  }
  return groups.flatMap(({ names, rows }) => {
    const sent = names.map((name) => column(table, name).name)
    const into = sent.join()
    const once = !key && table.onceBy?.every((name) => names.includes(name)) ? table.onceBy.map(quoted) : null
    const given = `json_populate_recordset(null::${named(table)}, $1::text::json)`
    const values: Statement['values'] = [asJsonText(rows)]
    const text = `insert into ${named(table)} as t (${into}) select ${into} from ${given}
      ${once ? `on conflict (${once.join()}) do nothing` : key ? onConflict(table, key, sent, follows, values) : ''}`
    if (!once || columns === undefined) return [{ text: changed(table, text, columns), values }]
    const stored = `select ${chosen(table, columns)} from ${named(table)} t
      where (${once.map((name) => `t.${name}`).join()}) in (select ${once.join()} from ${given})`
    return [
      { text: `with r as (${text}) select '[]'::json`, values },
      { text: asJson(stored), values },
    ]
  })
}

/** Updates only the columns that were sent. If only the key was sent, sets that: `do nothing` would return no row. */
function onConflict(
  table: Table,
  key: unknown[],
  sent: string[],
  follows: unknown,
  values: Statement['values'],
): string {
  const keys = key.map((name) => column(table, name).name)
  const guard = follows === undefined ? null : unlessNewer(table, follows, values)
  const others = guard?.names ?? sent.filter((name) => !keys.includes(name))
  const set = (others.length ? others : keys).map((name) => `${name} = excluded.${name}`)
  const update = `on conflict (${keys.join()}) do update set ${set.join()}`
  if (!guard) return update
  // PostgreSQL tests this before the row rules. So the answer would tell when somebody else's row was changed.
  const isVisible = `exists (select from ${named(table)} own where ${keys.map((name) => `own.${name} = t.${name}`).join(' and ')})`
  return `${update}, updated_at = now() where ${isVisible} and ${guard.condition}`
}

/**
 * Returns the condition under which a save may change a row that somebody may have changed since it was read. The save
 * names that version, the columns that it changes, and the server's time of the press. A save that was delayed on its way
 * doesn't overwrite a newer one, not even if that has returned to the old values.
 */
function unlessNewer(table: Table, follows: unknown, values: Statement['values']) {
  const { version, changes, pressed } = record(follows) as Record<string, unknown>
  const names = list(changes, 'changes').map((name) => column(table, name).name)
  const time = (value: unknown) => `$${values.push(asText(value))}::text::timestamptz`
  const condition = names.length
    ? `(t.updated_at is null or t.updated_at = ${time(version)} or t.updated_at < ${time(pressed)})`
    : 'true'
  return { names, condition }
}

function update(table: Table, { values: sent, where, columns, follows }: ClientQuery): Statement {
  const values: Statement['values'] = [asJsonText(record(sent))]
  const set = Object.keys(record(sent)).map((name) => column(table, name).name)
  const which = filter(table, where, values)
  const guard = follows === undefined ? null : unlessNewer(table, follows, values)
  const text = `update ${named(table)} t
    set ${set.map((name) => `${name} = sent.${name}`).join()}${guard ? ', updated_at = now()' : ''}
    from json_populate_record(null::${named(table)}, $1::text::json) sent
    ${which}${guard ? ` and ${guard.condition}` : ''}`
  return { text: changed(table, text, columns), values }
}

function remove(table: Table, { where, columns }: ClientQuery): Statement {
  const values: Statement['values'] = []
  const text = `delete from ${named(table)} t ${filter(table, where, values)}`
  return { text: changed(table, text, columns), values }
}

const asJson = (query: string) => `select coalesce(json_agg(r), '[]') from (${query}) r`

/** Returns the changed rows only on request, because some callers may write rows that they may not read. */
const changed = (table: Table, text: string, columns: unknown) =>
  columns === undefined
    ? text
    : `with r as (${text} returning ${chosen(table, columns)}) ${asJson('table r')}`

/** Requires a filter. Without one, the change would apply to every row that the caller may change. */
function filter(table: Table, where: unknown, values: Statement['values']): string {
  if (!Array.isArray(where) || !where.length) {
    throw new Refusal(400, '21000', 'A change of rows needs a filter that says which')
  }
  return conditions(table, where, values)
}

/** Far more than any page sends. PostgreSQL itself fails at some ten thousand. */
const MOST_CONDITIONS = 500

/** Joins the conditions with `and`. An item that is itself a list of conditions is joined with `or`. */
function conditions(table: Table, where: unknown, values: Statement['values']): string {
  const all = list(where, 'where').map((one) =>
    Array.isArray(one) && !one.every(Array.isArray) ? [one] : list(one, 'where'),
  )
  if (all.flat().length > MOST_CONDITIONS) throw malformed('where: too many conditions')
  const texts = all.map((any) => {
    const either = any.map((one) => condition(table, list(one, 'where'), values))
    return either.length === 1 ? either[0] : `(${either.join(' or ') || 'false'})`
  })
  return texts.length ? `where ${texts.join(' and ')}` : ''
}

const comparisons: Record<string, string> = { eq: '=', neq: '<>', lt: '<', lte: '<=', gt: '>', gte: '>=' }

function condition(table: Table, [name, operator, value]: unknown[], values: Statement['values']): string {
  const { name: left, type } = column(table, name)
  const given = (text: string | null, type: string) => `$${values.push(text)}::text::${type}`
  if (typeof operator === 'string' && Object.hasOwn(comparisons, operator)) {
    return `t.${left} ${comparisons[operator]} ${given(asText(value), type)}`
  }
  if (operator === 'is' && value === null) return `t.${left} is null`
  if (operator === 'not' && value === null) return `t.${left} is not null`
  if (operator === 'in') {
    // `= any (…)` would convert the whole list again for each row.
    return `t.${left} in (select unnest(${given(asArray(list(value, 'in')), `${type}[]`)}))`
  }
  throw malformed('where: [column, operator, value]')
}

function ordering(table: Table, one: unknown): string {
  const [name, direction] = list(one, 'order')
  if (direction !== 'asc' && direction !== 'desc') throw malformed('order: [column, "asc" or "desc"]')
  return `t.${column(table, name).name} ${direction}`
}

/** Each column once: a thousand times the same would take minutes, and all memory. */
function chosen(table: Table, columns: unknown): string {
  const names = columns === undefined ? [] : [...new Set(list(columns, 'columns'))]
  return names.length ? names.map((name) => `t.${column(table, name).name}`).join() : 't.*'
}

const named = (table: Table) => `public.${quoted(table.name)}`

function column(table: Table, name: unknown): { name: string; type: string } {
  if (typeof name !== 'string') throw malformed('The name of a column is a text')
  const found = table.columns.get(name)
  if (!found) throw noSuchColumn(table.name, name)
  return { name: quoted(found.name), type: found.type }
}

function count(limit: unknown): number {
  if (!Number.isSafeInteger(limit) || (limit as number) < 0) throw malformed('limit: a whole number')
  return limit as number
}

export function list(value: unknown, what: string): unknown[] {
  if (!Array.isArray(value)) throw malformed(`${what}: a list`)
  return value
}

export function record(value: unknown): object {
  const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value)
  if (!isRecord || !Object.keys(value).length) throw malformed('A row is a record with at least one column')
  return value
}

/** Refuses values nested thousands of levels deep, on which `JSON.stringify` fails. */
export function asJsonText(value: unknown): string {
  try {
    return JSON.stringify(value)
  } catch {
    throw malformed('A value is nested too deeply')
  }
}

/** Converts a missing value to null. Comparing with null matches no row, as in SQL. */
const asText = (value: unknown): string | null =>
  value === null || value === undefined ? null : typeof value === 'object' ? asJsonText(value) : String(value)

const asArray = (values: unknown[]): string =>
  `{${values
    .map((value) => asText(value)?.replace(/["\\]/g, '\\$&'))
    .map((text) => (text === undefined ? 'null' : `"${text}"`))
    .join()}}`
