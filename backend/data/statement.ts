/**
 * Turns a question about a table into a statement. Names come out of the catalogue, values travel beside the
 * statement, and PostgreSQL itself turns rows into JSON and back: so numbers stay numbers, days stay days,
 * and a document is stored as it was sent.
 */
import { type Names, quoted, type Table } from './catalogue.ts'
import { malformed, noSuchColumn, noSuchTable, Refusal } from './refusal.ts'

export interface Statement {
  text: string
  values: (string | null)[]
}

/** As it arrives: everything in it is a stranger's. */
export interface Question {
  /** None are all of them. Left out, a change answers with nothing. */
  columns?: unknown
  where?: unknown
  order?: unknown
  limit?: unknown
  rows?: unknown
  key?: unknown
  values?: unknown
}

const actions: Record<string, (table: Table, question: Question) => Statement[]> = {
  select: (table, question) => [select(table, question)],
  insert: (table, { rows, columns }) => insert(table, rows, columns),
  upsert: (table, { rows, columns, key }) => insert(table, rows, columns, list(key, 'key')),
  update: (table, question) => [update(table, question)],
  delete: (table, question) => [remove(table, question)],
}

/** One statement, or several that belong together. */
export function statementsFor(
  { tables }: Names,
  name: string,
  action: string,
  question: Question,
): Statement[] {
  const build = Object.hasOwn(actions, action) && actions[action]
  if (!build) throw malformed(`"${action}" can't be done with a table`)
  const table = tables.get(name)
  if (!table) throw noSuchTable(name)
  if (table.isView && action !== 'select')
    throw new Refusal(403, '42501', `permission denied for view ${name}`)
  return build(table, question)
}

function select(table: Table, { columns, where, order, limit }: Question): Statement {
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
 * Columns that a row leaves out get their defaults, so rows with other columns need a statement of their own.
 *
 * An answer can get lost after its row was stored, and the next press sends the row again. Where it brings the key
 * of its press (`entry`), the row that stands is left as it is and answers for both.
 */
function insert(table: Table, rows: unknown, columns: unknown, key?: unknown[]): Statement[] {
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
    const text = `insert into ${named(table)} as t (${into}) select ${into} from ${given}
      ${once ? `on conflict (${once.join()}) do nothing` : key ? onConflict(table, key, sent) : ''}`
    const values = [asJsonText(rows)]
    if (!once || columns === undefined) return [{ text: changed(table, text, columns), values }]
    const standing = `select ${chosen(table, columns)} from ${named(table)} t
      where (${once.map((name) => `t.${name}`).join()}) in (select ${once.join()} from ${given})`
    return [
      { text: `with r as (${text}) select '[]'::json`, values },
      { text: asJson(standing), values },
    ]
  })
}

/** Only what was sent is changed. A row of nothing but its key is "changed" too, or it would not be returned. */
function onConflict(table: Table, key: unknown[], sent: string[]): string {
  const keys = key.map((name) => column(table, name).name)
  const others = sent.filter((name) => !keys.includes(name))
  const set = (others.length ? others : keys).map((name) => `${name} = excluded.${name}`)
  return `on conflict (${keys.join()}) do update set ${set.join()}`
}

function update(table: Table, { values: sent, where, columns }: Question): Statement {
  const values: Statement['values'] = [asJsonText(record(sent))]
  const set = Object.keys(record(sent)).map((name) => column(table, name).name)
  const text = `update ${named(table)} t set ${set.map((name) => `${name} = sent.${name}`).join()}
    from json_populate_record(null::${named(table)}, $1::text::json) sent ${filter(table, where, values)}`
  return { text: changed(table, text, columns), values }
}

function remove(table: Table, { where, columns }: Question): Statement {
  const values: Statement['values'] = []
  const text = `delete from ${named(table)} t ${filter(table, where, values)}`
  return { text: changed(table, text, columns), values }
}

const asJson = (query: string) => `select coalesce(json_agg(r), '[]') from (${query}) r`

/** Rows are read back only on request: whoever may write them need not be allowed to read them. */
const changed = (table: Table, text: string, columns: unknown) =>
  columns === undefined
    ? text
    : `with r as (${text} returning ${chosen(table, columns)}) ${asJson('table r')}`

/** A forgotten filter must not reach every row that the caller may touch. */
function filter(table: Table, where: unknown, values: Statement['values']): string {
  if (!Array.isArray(where) || !where.length) {
    throw new Refusal(400, '21000', 'A change of rows needs a filter that says which')
  }
  return conditions(table, where, values)
}

/** Far more than any page asks; PostgreSQL itself would fail at some ten thousand. */
const MOST_CONDITIONS = 500

/** Each is one condition, or a list of which one must hold. */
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
  if (operator === 'in') return `t.${left} = any (${given(asArray(list(value, 'in')), `${type}[]`)})`
  if (operator === 'starts') return `t.${left} ^@ ${given(asText(value), 'text')}`
  throw malformed('where: [column, operator, value]')
}

function ordering(table: Table, one: unknown): string {
  const [name, direction] = list(one, 'order')
  if (direction !== 'asc' && direction !== 'desc') throw malformed('order: [column, "asc" or "desc"]')
  return `t.${column(table, name).name} ${direction}`
}

function chosen(table: Table, columns: unknown): string {
  const names = columns === undefined ? [] : list(columns, 'columns')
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

function list(value: unknown, what: string): unknown[] {
  if (!Array.isArray(value)) throw malformed(`${what}: a list`)
  return value
}

function record(value: unknown): object {
  const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value)
  if (!isRecord || !Object.keys(value).length) throw malformed('A row is a record with at least one column')
  return value
}

/** A value inside a value, some thousand times over, is no document. */
export function asJsonText(value: unknown): string {
  try {
    return JSON.stringify(value)
  } catch {
    throw malformed('A value is nested too deeply')
  }
}

/** A comparison with nothing finds nothing, as in SQL. */
const asText = (value: unknown): string | null =>
  value === null || value === undefined ? null : typeof value === 'object' ? asJsonText(value) : String(value)

const asArray = (values: unknown[]): string =>
  `{${values
    .map((value) => asText(value)?.replace(/["\\]/g, '\\$&'))
    .map((text) => (text === undefined ? 'null' : `"${text}"`))
    .join()}}`
