/** What the one screen of the libraries needs to know of each: its table, its words, its form, what the AI is asked. */
import type { NewRow, Tables } from '../../../backend/client/client.ts'
import type { LineTable } from '../../ui/line-table.ts'
import type { desk } from '../people.ts'

export type TableName = 'exercises' | 'food_items' | 'recipes'
export type Values = Partial<Tables[TableName]['row']>

/** Whatever its rows are like. */
export interface AnyLibrary {
  table: TableName
  /** A single row, and several: all that is said of them is said with these. */
  one: string
  many: string
  rows: {
    of(of: typeof desk): readonly { id: number }[] | undefined
    load(of: typeof desk): Promise<readonly { id: number }[] | undefined>
  }
}

export interface Library<Row extends { id: number; name: string }, Draft extends { name: string }>
  extends AnyLibrary {
  rows: {
    of(of: typeof desk): Row[] | undefined
    load(of: typeof desk): Promise<Row[] | undefined>
    change(of: typeof desk, next: (rows: Row[]) => Row[]): void
    view(of: typeof desk, failed: string, show: (rows: Row[]) => unknown, lines?: number): unknown
  }
  title: string
  note?: string
  /** Where there is nothing to show. */
  none: string

  /** The group in which a row stands, and what is written above it. */
  groupOf(row: Row): string
  groupName?(group: string): string
  /** These groups come first, the others as they occur. Without it they stand by their names. */
  order?: readonly string[]
  /** Those that have a tab. */
  tabs?(rows: readonly Row[]): readonly string[]

  columns: LineTable<Row, number>['columns']
  /** What the line does not tell. */
  more(row: Row): unknown

  /** What the form calls a name, and such a one. */
  named: { label: string; placeholder?: string }
  /** What the form begins with. */
  draft(row: Row | null): Draft
  fields(draft: Draft, type: (change: Partial<Draft>) => void, row: Row | null): unknown
  /** What is stored of it, beside the name. */
  values(draft: Draft): Values

  ai?: Asked
  /** What else is kept here, as lines beside the AI's. */
  beside?(opening: object): unknown
}

/** How the AI is asked for more rows. */
export interface Asked {
  /** Two requests that show what may be asked. */
  examples: string
  prompt(request: string): string
  read(list: readonly unknown[]): NewRow<TableName>[]
  /** Who does without it once the library is empty. */
  readers: string
}

/** A stored value that the list lacks is a choice too, or a corrected number would replace it. */
export const withStored = (choices: readonly string[], stored: string | null | undefined): string[] =>
  stored && !choices.includes(stored) ? [...choices, stored] : [...choices]

export const asChoices = (values: readonly string[]) => values.map((value) => [value, value] as const)

/** Rows by their group: those of `order` first, the others as they occur; without an order, by the groups' names. */
export function inGroups<Row>(
  rows: readonly Row[],
  groupOf: (row: Row) => string,
  order?: readonly string[],
): [group: string, rows: Row[]][] {
  const groups = new Map<string, Row[]>((order ?? []).map((group) => [group, []]))
  for (const row of rows) {
    const group = groupOf(row)
    const known = groups.get(group)
    if (known) known.push(row)
    else groups.set(group, [row])
  }
  const filled = [...groups].filter(([, rows]) => rows.length)
  return order ? filled : filled.sort(([one], [other]) => (one < other ? -1 : 1))
}
