/**
 * Lists the database's tables with their columns, and its procedures with their arguments. Every name in a request is
 * looked up here, so that no text from a request becomes part of a SQL statement.
 */
import type { Sql } from 'postgres'
import { Refusal } from '../refusal.ts'

interface Column {
  name: string
  /** PostgreSQL's name of the type: `text`, `date`, `numeric`, `text[]`. */
  type: string
  notNull: boolean
  hasDefault: boolean
}

export interface Table {
  name: string
  isView: boolean
  columns: Map<string, Column>
  /** The unique columns that recognise a row sent twice: its author, and `entry`, the key of the button press. */
  onceBy: string[] | null
}

interface Argument {
  name: string
  type: string
  isOptional: boolean
}

export interface Procedure {
  name: string
  arguments: Argument[]
  /** `void`, a scalar type, or the name of the table whose rows it returns. */
  result: string
  /** The columns of a result that is neither a scalar nor a table's row. */
  columns: { name: string; type: string }[]
  isList: boolean
}

export interface Names {
  tables: Map<string, Table>
  /** Several may have the same name, with different arguments. */
  procedures: Procedure[]
}

/** If a name is missing, the database is asked again only when the known names are older than this, in ms. */
const FRESH_FOR = 1000

export class Catalogue {
  private names: Promise<Names> | undefined
  private readAt = 0

  constructor(private readonly sql: Sql) {}

  /** Reads the names again if one is missing, because another process may have migrated the database since. */
  async use<T>(work: (names: Names) => T): Promise<T> {
    const isFresh = Date.now() - this.readAt < FRESH_FOR
    try {
      return work(await (this.names ?? this.read()))
    } catch (error) {
      if (isFresh || !(error instanceof Refusal)) throw error
      return work(await this.read())
    }
  }

  private read(): Promise<Names> {
    this.readAt = Date.now()
    this.names = readNames(this.sql)
    this.names.catch(() => {
      this.names = undefined
    })
    return this.names
  }
}

/** Reads the tables and procedures in the schema `public`, without those that belong to extensions. */
export async function readNames(sql: Sql): Promise<Names> {
  const tables = await sql<(Omit<Table, 'columns'> & { columns: Column[] })[]>`
    select c.relname as name, c.relkind in ('v', 'm') as "isView", json_agg(json_build_object(
        'name', a.attname,
        'type', format_type(a.atttypid, null),
        'notNull', a.attnotnull,
        'hasDefault', a.atthasdef or a.attidentity <> '') order by a.attnum) as columns,
      (select json_agg(k.attname) from pg_index i
       join pg_attribute k on k.attrelid = c.oid and k.attnum = any (i.indkey)
       where i.indrelid = c.oid and i.indisunique and i.indpred is null
       group by i.indexrelid having bool_or(k.attname = 'entry') limit 1) as "onceBy"
    from pg_class c
    join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
    where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'p', 'v', 'm')
      and not exists (select from pg_depend d where d.objid = c.oid and d.classid = 'pg_class'::regclass and d.deptype = 'e')
    group by c.oid order by c.relname`

  const procedures = await sql<FoundProcedure[]>`
    select p.proname as name, format_type(p.prorettype, null) as result, p.proretset as "isList",
      p.pronargdefaults as defaults,
      coalesce((select json_agg(json_build_object(
          'name', a.name, 'type', format_type(a.type, null), 'mode', coalesce(a.mode, 'i')) order by a.position)
        from unnest(coalesce(p.proallargtypes, p.proargtypes::oid[]), p.proargnames, p.proargmodes)
          with ordinality a (type, name, mode, position)), '[]') as arguments
    from pg_proc p
    where p.pronamespace = 'public'::regnamespace and p.prokind = 'f'
      and p.prorettype not in ('trigger'::regtype, 'event_trigger'::regtype)
      and not exists (select from pg_depend d where d.objid = p.oid and d.classid = 'pg_proc'::regclass and d.deptype = 'e')
    order by p.proname, p.oid`

  return {
    tables: new Map(
      tables.map((table) => [
        table.name,
        { ...table, columns: new Map(table.columns.map((column) => [column.name, column])) },
      ]),
    ),
    procedures: procedures.map(procedure),
  }
}

interface FoundProcedure {
  name: string
  result: string
  isList: boolean
  /** How many arguments have a default. They are always the last ones. */
  defaults: number
  /** Modes: in, out, both, variadic, and a column of the returned table. */
  arguments: { name: string; type: string; mode: 'i' | 'o' | 'b' | 'v' | 't' }[]
}

function procedure({ name, result, isList, defaults, arguments: all }: FoundProcedure): Procedure {
  const taken = all.filter(({ mode }) => 'ibv'.includes(mode))
  const given = all.filter(({ mode }) => 'obt'.includes(mode))
  return {
    name,
    result,
    isList,
    arguments: taken.map(({ name, type }, index) => ({
      name,
      type,
      isOptional: index >= taken.length - defaults,
    })),
    columns: result === 'record' ? given.map(({ name, type }) => ({ name, type })) : [],
  }
}

/** Quotes a name for use in a SQL statement. */
export const quoted = (name: string) => `"${name.replaceAll('"', '""')}"`
