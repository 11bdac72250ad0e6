/** Describes a library to the screen that all libraries share: its table, texts and form, and the AI's prompt. */
import type { NewRow, Tables } from '../../../backend/client/client.ts'
import type { Reading } from '../../rows/reading.ts'
import type { LineTable } from '../../ui/line-table.ts'
import type { wholePage } from '../people.ts'

type TableName = 'exercises' | 'food_items' | 'recipes'
export type Values = Partial<Tables[TableName]['row']>

/** What all libraries have, whatever their rows. */
export interface AnyLibrary {
  table: TableName
  /** The Hebrew words for one row and for several. All messages use them. */
  one: string
  many: string
  rows: Pick<Reading<typeof wholePage, readonly { id: number }[]>, 'of' | 'load'>
}

export interface Library<Row extends { id: number; name: string }, Draft extends { name: string }>
  extends AnyLibrary {
  rows: Reading<typeof wholePage, Row[]>
  title: string
  note?: string
  /** The text of an empty list. */
  none: string

  /** Returns the row's group. `groupName` returns the group's heading. */
  groupOf(row: Row): string
  groupName?(group: string): string
  /** These groups come first, the others in the order they occur. Without it, groups are sorted by name. */
  order?: readonly string[]
  /** The groups that have a tab. */
  tabs?(rows: readonly Row[]): readonly string[]

  columns: LineTable<Row, number>['columns']
  /** The details that the line doesn't show. */
  more(row: Row): unknown

  /** The label and an example for the name field. */
  named: { label: string; placeholder?: string }
  /** Returns the form's first values. */
  draft(row: Row | null): Draft
  fields(draft: Draft, type: (change: Partial<Draft>) => void, row: Row | null): unknown
  /** Returns the values to store, except the name. */
  values(draft: Draft): Values

  ai?: Asked
  /** What else this library keeps, as lines beside the AI's. */
  beside?(opening: object): unknown
}

/** How the AI is asked for more rows. */
export interface Asked {
  /** Two example requests. */
  examples: string
  prompt(request: string): string
  read(list: readonly unknown[]): NewRow<TableName>[]
  /** Says who depends on this library, before it is emptied. */
  readers: string
}

/** Adds a stored value that the list lacks. Otherwise saving another field would replace it. */
export const withStored = (choices: readonly string[], stored: string | null | undefined): string[] =>
  stored && !choices.includes(stored) ? [...choices, stored] : [...choices]

export const asChoices = (values: readonly string[]) => values.map((value) => [value, value] as const)

/** Groups rows: the groups of `order` first, others as they occur. Without an order, sorts the groups by name. */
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
