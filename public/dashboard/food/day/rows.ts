/**
 * What he logged: foods, items of menu meals and water, as the page holds them. A press counts at once, so a row may
 * be on its way yet. What is not stored is kept on this device too: phones end a page without a word.
 */
import type { Tables } from '../../../../backend/client/client.ts'
import { VALUES, type Values } from '../../../../domain/nutrition/menu.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { changed } from '../../../ui/draw.ts'
import { app } from '../../state.ts'

export interface NewFood extends Values {
  /** The day of the press, whenever it is stored. */
  log_date: string
  /** A free meal, `PLAN_PREFIX` and a menu meal, `WATER`, or whatever another page calls its meals. */
  meal_type: string
  food_name: string
  /** Of water: millilitres. 0 for what was counted in units. */
  grams: number
  /** Where it follows from what is logged; else it comes with the press. */
  entry?: string
}

export interface FoodRow extends Omit<NewFood, 'entry'> {
  /** Its own name from the press on; none where another page wrote it. */
  entry: string | null
  /** The database's, once it is stored. */
  id?: number
  state: 'stored' | 'sending' | 'unsaved'
  /** Taken back. It stays here, unseen, for late answers to meet. */
  isGone?: boolean
}

let held: readonly FoodRow[] = []

/** Of one day, oldest first. */
export const foodRows = (date: string): FoodRow[] =>
  held.filter(({ log_date, isGone }) => log_date === date && !isGone)

export const heldRows = (): readonly FoodRow[] => held

export const isSameRow = (a: FoodRow, b: Pick<FoodRow, 'entry' | 'id'>): boolean =>
  a.entry ? a.entry === b.entry : a.id === b.id

/** Replaces the list; what waits to be stored is kept with it. */
export function hold(rows: readonly FoodRow[]): void {
  const before = held
  held = rows
  if ([...before, ...rows].some(isWaiting)) keep(before)
  changed()
}

export const changeRows = (rows: readonly FoodRow[], change: (row: FoodRow) => FoodRow): void =>
  hold(held.map((row) => (rows.some((one) => isSameRow(row, one)) ? change(row) : row)))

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

const valuesOf = (row: Partial<Record<keyof Values, number | null>>): Values =>
  Object.fromEntries(VALUES.map((value) => [value, row[value] ?? 0])) as unknown as Values

const keyOfHim = (): string => `zv_food_unsaved_${app.currentEmail}`

/** Another tab may keep rows of its own under the same name: those stay. */
function keep(before: readonly FoodRow[]): void {
  const own = new Set([...before, ...held].map(({ entry }) => entry))
  const waiting = [...keptRows().filter(({ entry }) => !own.has(entry)), ...held.filter(isWaiting)]
  remember(keyOfHim(), waiting.length ? JSON.stringify(waiting) : null)
}

/** What an earlier page could not store. */
export function keptRows(): FoodRow[] {
  try {
    const rows: FoodRow[] = JSON.parse(remembered(keyOfHim()) ?? '[]')
    return rows
      .filter(({ entry, log_date }) => entry && log_date)
      .map((row) => ({ ...row, state: 'unsaved' }))
  } catch {
    return []
  }
}
