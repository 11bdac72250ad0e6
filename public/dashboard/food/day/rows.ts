/**
 * The food log as the page knows it: foods, items of menu meals, and water. A press counts at once, so a row may not be
 * stored yet. Unstored rows are also kept on the device, because phones close pages without warning.
 */
import type { Tables } from '../../../../backend/client/client.ts'
import { type Values, valuesOf } from '../../../../domain/nutrition/menu.ts'
import { parsed, remember, remembered } from '../../../device/memory.ts'
import { changed } from '../../../ui/draw.ts'
import { app } from '../../state.ts'

export interface NewFood extends Values {
  /** The date of the press, even if the row is stored later. */
  log_date: string
  /** The name of a free meal, `PLAN_PREFIX` and the name of a menu meal, `WATER`, or a name from another page. */
  meal_type: string
  food_name: string
  /** Millilitres for water. 0 for foods counted in units. */
  grams: number
  /** The key of an item in a menu meal, derived from its content. Other foods get a random key with the press. */
  entry?: string
}

export interface FoodRow extends Omit<NewFood, 'entry'> {
  /** The row's unique key, set with the press. Null if another page stored the row without one. */
  entry: string | null
  /** The database's id, once it is stored. */
  id?: number
  state: 'stored' | 'sending' | 'unsaved'
  /** The trainee has deleted it. It stays in the list, hidden, because a late answer may still refer to it. */
  isGone?: boolean
}

let known: readonly FoodRow[] = []

/** Returns the rows of one day, oldest first. */
export const foodRows = (date: string): FoodRow[] =>
  known.filter(({ log_date, isGone }) => log_date === date && !isGone)

export const allRows = (): readonly FoodRow[] => known

export const isSameRow = (a: FoodRow, b: Pick<FoodRow, 'entry' | 'id'>): boolean =>
  a.entry ? a.entry === b.entry : a.id === b.id

/** Replaces the list, and keeps its unstored rows on the device. */
export function setRows(rows: readonly FoodRow[]): void {
  const before = known
  known = rows
  if ([...before, ...rows].some(isWaiting)) keep(before)
  changed()
}

export const changeRows = (rows: readonly FoodRow[], change: (row: FoodRow) => FoodRow): void =>
  setRows(known.map((row) => (rows.some((one) => isSameRow(row, one)) ? change(row) : row)))

const isWaiting = ({ state, isGone }: FoodRow): boolean => state !== 'stored' && !isGone

export const storedRow = (row: Tables['food_logs']['row']): FoodRow => ({
  ...valuesOf(row),
  entry: row.entry,
  id: row.id,
  log_date: row.log_date,
  meal_type: row.meal_type ?? '',
  food_name: row.food_name ?? '',
  grams: row.grams ?? 0,
  state: 'stored',
})

const unsavedKey = (): string => `zv_food_unsaved_${app.currentEmail}`

/** Keeps the unstored rows on the device. Another tab may have kept its own under the same name: those stay. */
function keep(before: readonly FoodRow[]): void {
  const own = new Set([...before, ...known].map(({ entry }) => entry))
  const waiting = [...keptRows().filter(({ entry }) => !own.has(entry)), ...known.filter(isWaiting)]
  remember(unsavedKey(), waiting.length ? JSON.stringify(waiting) : null)
}

/** Returns the rows that an earlier page couldn't store. */
export const keptRows = (): FoodRow[] =>
  (parsed<FoodRow[]>(remembered(unsavedKey())) ?? [])
    .filter(({ entry, log_date }) => entry && log_date)
    .map((row) => ({ ...row, state: 'unsaved' }))
