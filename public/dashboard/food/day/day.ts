/**
 * Today's rows of his food log: read once for the water card, the today card and the nutrition tab, and again when the
 * app is looked at again, for other pages and devices write them too.
 */
import type { Tables } from '../../../../backend/client/client.ts'
import { WATER } from '../../../../domain/nutrition/eaten.ts'
import { VALUES, type Values } from '../../../../domain/nutrition/menu.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { app, asHim, type Reading, type Today } from '../../state.ts'
import { type FoodRow, foodRows, heldRows, hold, isSameRow, keptRows, storedRow } from './rows.ts'
import { sendUnsaved } from './save.ts'

const day = reading(async ({ date }: Today) => {
  restore()
  const before = heldRows().filter(({ state }) => state === 'stored')
  const answer = await asHim((email) =>
    sb
      .from('food_logs')
      .select()
      .eq('client_email', email)
      .eq('log_date', date)
      .order('created_at')
      .order('id'),
  )
  if (answer.data) take(date, before, answer.data)
  return answer
})

export const loadFoodDay = day.load

/** Until it is `read`, an empty list says nothing: no meal may be marked, and no sum shown. */
export const foodReading = (today: Today): Reading =>
  day.of(today) ? 'read' : day.failure(today) ? 'failed' : 'loading'

let isRestored = false

/** Rows that an earlier page could not store come first of all: they count, and are sent. */
function restore(): void {
  if (isRestored) return
  isRestored = true
  const rows = keptRows()
  if (!rows.length) return
  hold([...rows, ...heldRows()])
  void sendUnsaved()
}

/** `before`: what was stored already when the question went out, and is gone if the answer lacks it. */
function take(date: string, before: readonly FoodRow[], rows: readonly Tables['food_logs']['row'][]): void {
  const stored = rows.map(storedRow).map((row) => {
    const known = heldRows().find((one) => isSameRow(one, row))
    return known?.isGone ? known : row
  })
  const others = heldRows().filter(
    (row) =>
      !stored.some((one) => isSameRow(one, row)) &&
      (row.log_date !== date || !before.some((one) => isSameRow(one, row))),
  )
  hold([...stored, ...others])
}

/** What he ate of the day, without water. */
export const eatenFoods = (date: string): FoodRow[] =>
  foodRows(date).filter(({ meal_type }) => meal_type !== WATER)

const TARGETS = {
  calories: 'target_calories',
  protein: 'target_protein',
  carbs: 'target_carbs',
  fat: 'target_fat',
} as const

/** What his coach set for the day; 0 is none. */
export const targetOf = (value: keyof Values): number => Number(app.clientData?.[TARGETS[value]]) || 0

/** What is left of his targets: with what he has eaten, as the screens round both, it adds up. Below 0 once it is more. */
export function getRemaining(date: string): Values {
  const rows = foodRows(date)
  const left = (value: keyof Values) =>
    Math.round(targetOf(value)) - Math.round(rows.reduce((sum, row) => sum + row[value], 0))
  return Object.fromEntries(VALUES.map((value) => [value, left(value)])) as unknown as Values
}
