/**
 * Builds table queries step by step, and procedure calls. They are sent when they are awaited, or as parts of a
 * transaction. A query contains names and values as data, and only the server turns them into SQL.
 */
import { type Answer, type Connection, failure } from './request.ts'
import type { Tables } from './schema.ts'

export type TableName = keyof Tables & string
type Row<T extends TableName> = Tables[T]['row']
type Column<R> = keyof R & string

/** A row to insert. Only columns without a default are required. */
export type NewRow<T extends TableName> = Partial<Row<T>> & Pick<Row<T>, Tables[T]['needed'] & keyof Row<T>>

type Trim<S extends string> = S extends ` ${infer Rest}` | `${infer Rest} ` ? Trim<Rest> : S
type Names<S extends string, Found = never> = S extends `${infer First},${infer Rest}`
  ? Names<Rest, Found | Trim<First>>
  : Found | Trim<S>
type Known<R, S extends string> = S extends '*'
  ? S
  : [Names<S>] extends [Column<R>]
    ? S
    : `no column ${Exclude<Names<S>, Column<R>>}`
/** The row of a query that selects only these columns: `Picked<Tables['clients']['row'], 'name,email'>`. */
export type Picked<R, S extends string> = S extends '*' ? R : Pick<R, Names<S> & keyof R>

type Comparison = 'eq' | 'neq' | 'lt' | 'lte' | 'gt' | 'gte'
type Value<R, C extends keyof R> = NonNullable<R[C]>
export type Condition<R> = {
  [C in Column<R>]: [C, Comparison, Value<R, C>] | [C, 'is' | 'not', null] | [C, 'in', readonly Value<R, C>[]]
}[Column<R>]

type Action = 'select' | 'insert' | 'upsert' | 'update' | 'delete'

interface Asked {
  columns?: string[]
  rows?: unknown
  key?: string[]
  values?: unknown
  follows?: Follows
  /** Conditions that must all hold. In a nested list, one must hold. */
  where?: unknown[]
  order?: [string, 'asc' | 'desc'][]
  limit?: number
}

/** What a save knows about the row that it changes. */
export interface Follows {
  /** `updated_at` of the row as it was read. Null if there was none. */
  version: string | null
  /** The columns that the save changes. */
  changes: string[]
  /** The server's time when the user pressed the button. */
  pressed: string
}

/** Not sent before it is awaited. `D` is the type of the answer's data. */
abstract class Lazy<D> implements PromiseLike<Answer<D>> {
  /** What is sent as part of a transaction. */
  abstract toJSON(): object
  protected abstract ask(): Promise<Answer<D>>

  // biome-ignore lint/suspicious/noThenProperty: awaiting a request sends it
  then<A = Answer<D>, B = never>(
    done?: ((answer: Answer<D>) => A | PromiseLike<A>) | null,
    failed?: ((reason: unknown) => B | PromiseLike<B>) | null,
  ): Promise<A | B> {
    return this.ask().then(done, failed)
  }
}

/** A procedure call. */
export class Call<D> extends Lazy<D> {
  constructor(
    private readonly connection: Connection,
    private readonly procedure: string,
    private readonly args: object,
  ) {
    super()
  }

  toJSON() {
    return { procedure: this.procedure, args: this.args }
  }

  protected ask(): Promise<Answer<D>> {
    return this.connection.ask(`/rest/v1/rpc/${this.procedure}`, { body: this.args })
  }
}

// biome-ignore lint/suspicious/noExplicitAny: any table will do
export type Change = Query<any, any, readonly unknown[] | null> | Call<unknown>

/** `R` is the type of the table's rows, and `P` that of the selected columns. */
class Query<R, P, D> extends Lazy<D> {
  constructor(
    private readonly connection: Connection,
    private readonly table: string,
    private readonly action: Action,
    private readonly asked: Asked,
    private readonly rows: 'all' | 'one' | 'maybe' = 'all',
  ) {
    super()
  }

  toJSON() {
    return { table: this.table, action: this.action, ...this.asked }
  }

  eq<C extends Column<R>>(column: C, value: Value<R, C>) {
    return this.where([column, 'eq', value])
  }
  neq<C extends Column<R>>(column: C, value: Value<R, C>) {
    return this.where([column, 'neq', value])
  }
  lt<C extends Column<R>>(column: C, value: Value<R, C>) {
    return this.where([column, 'lt', value])
  }
  lte<C extends Column<R>>(column: C, value: Value<R, C>) {
    return this.where([column, 'lte', value])
  }
  gt<C extends Column<R>>(column: C, value: Value<R, C>) {
    return this.where([column, 'gt', value])
  }
  gte<C extends Column<R>>(column: C, value: Value<R, C>) {
    return this.where([column, 'gte', value])
  }
  isNull(column: Column<R>) {
    return this.where([column, 'is', null])
  }
  notNull(column: Column<R>) {
    return this.where([column, 'not', null])
  }
  in<C extends Column<R>>(column: C, values: readonly Value<R, C>[]) {
    return this.where([column, 'in', values])
  }
  /** Requires at least one of these conditions. */
  any(...conditions: Condition<R>[]) {
    return this.where(conditions)
  }

  order(column: Column<R>, direction: 'asc' | 'desc' = 'asc') {
    return this.with({ order: [...(this.asked.order ?? []), [column, direction]] })
  }
  limit(count: number) {
    return this.with({ limit: count })
  }

  /**
   * Leaves the row as it is if somebody has changed it since the press, and after the version that was read. An existing row that is upserted keeps
   * its other columns.
   */
  unlessNewer(follows: Follows) {
    return this.with({ follows })
  }

  /** Returns the changed rows. Use it to check that something was saved: row rules can make a change affect no rows. */
  returning<const S extends string = '*'>(columns?: Known<R, S>): Query<R, Picked<R, S>, Picked<R, S>[]> {
    return new Query(this.connection, this.table, this.action, { ...this.asked, columns: names(columns) })
  }

  /** Returns one row, or null if there is none. More than one is an error, except with `limit(1)`. */
  maybeOne(): Query<R, P, P | null> {
    return new Query(this.connection, this.table, this.action, this.asked, 'maybe')
  }
  /** Returns one row. Fails if there is none or more than one. */
  one(): Query<R, P, P> {
    return new Query(this.connection, this.table, this.action, this.asked, 'one')
  }

  protected async ask(): Promise<Answer<D>> {
    const { rows, asked } = this
    const isSingle = rows !== 'all'
    const body =
      isSingle && this.action === 'select' ? { ...asked, limit: Math.min(asked.limit ?? 2, 2) } : asked
    const answer = await this.connection.ask<P[]>(
      `/rest/v1/${encodeURIComponent(this.table)}/${this.action}`,
      { body },
    )
    if (answer.error || !isSingle) return answer as Answer<D>
    const found = answer.data ?? []
    if (found.length > 1) return failure('PGRST116', 'More than one row was found', 406)
    if (rows === 'one' && !found.length) return failure('PGRST116', 'No row was found', 406)
    return { data: (found[0] ?? null) as D, error: null }
  }

  private where(condition: unknown): Query<R, P, D> {
    return this.with({ where: [...(this.asked.where ?? []), condition] })
  }

  private with(more: Asked): Query<R, P, D> {
    return new Query(this.connection, this.table, this.action, { ...this.asked, ...more }, this.rows)
  }
}

/** The queries that a table supports. */
export class Table<T extends TableName> {
  constructor(
    private readonly connection: Connection,
    private readonly name: T,
  ) {}

  select<const S extends string = '*'>(columns?: Known<Row<T>, S>) {
    return this.query<Picked<Row<T>, S>, Picked<Row<T>, S>[]>('select', { columns: names(columns) })
  }

  /** Inserts all rows or none. Returns them only with `returning`. */
  insert(rows: NewRow<T> | readonly NewRow<T>[]) {
    return this.query<Row<T>, null>('insert', { rows })
  }

  /** Inserts rows. If a row with the same key exists, updates only the columns that are sent. */
  upsert(rows: NewRow<T> | readonly NewRow<T>[], key: readonly Column<Row<T>>[]) {
    return this.query<Row<T>, null>('upsert', { rows, key: [...key] })
  }

  update(values: Partial<Row<T>>) {
    return this.query<Row<T>, null>('update', { values })
  }

  delete() {
    return this.query<Row<T>, null>('delete', {})
  }

  private query<P, D>(action: Action, asked: Asked): Query<Row<T>, P, D> {
    return new Query(this.connection, this.name, action, asked)
  }
}

/** Splits a list of column names. For `*`, returns an empty list, which means all columns. */
const names = (columns = '*'): string[] =>
  columns.trim() === '*' ? [] : columns.split(',').map((name) => name.trim())
