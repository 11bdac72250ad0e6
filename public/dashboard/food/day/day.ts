/**
 * Loads today's food log, for the water card, the today card and the nutrition tab. It reloads when the trainee returns
 * to the app, because other pages and devices write to it too.
 */
import type { Tables } from '../../../../backend/client/client.ts'
import { WATER } from '../../../../domain/nutrition/eaten.ts'
import { macroSum, type Values, valuesFrom } from '../../../../domain/nutrition/menu.ts'
import { targetsOfDay } from '../../../../domain/nutrition/targets.ts'
import { peakTargets } from '../../../../domain/peak-week.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { isPeaking, peakDayOn, peakWeek } from '../../body/peak-week/plan.ts'
import { nutritionPlanLocal, nutritionTargets } from '../../read.ts'
import { app, asTrainee, type Reading, type Today } from '../../state.ts'
import { dayKind } from './day-kind.ts'
import { allRows, type FoodRow, foodRows, isSameRow, keptRows, setRows, storedRow } from './rows.ts'
import { sendUnsaved } from './save.ts'

const day = reading(async ({ date }: Today) => {
  restore()
  const before = allRows().filter(({ state }) => state === 'stored')
  if (isPeaking()) await peakWeek.answer(app) // it sets the day's targets
  const answer = await asTrainee((email) =>
    sb
      .from('food_logs')
      .select()
      .eq('client_email', email)
      .eq('log_date', date)
      .order('created_at')
      .order('id'),
  )
  if (answer.data) mergeLoaded(date, before, answer.data)
  return answer
})

export const loadFoodDay = day.load

/** For an action that needs the food log: waits until it has loaded, or returns why it failed. */
export const foodDayAnswer = day.answer

/** Until this returns `read`, an empty list means nothing: don't let meals be marked, and show no sums. */
export const foodReading = (today: Today): Reading =>
  day.of(today) ? 'read' : day.failure(today) ? 'failed' : 'loading'

let isRestored = false

/** Adds the rows that an earlier page couldn't store, and sends them. */
function restore(): void {
  if (isRestored) return
  isRestored = true
  const rows = keptRows()
  if (!rows.length) return
  setRows([...rows, ...allRows()])
  void sendUnsaved()
}

/**
 * Merges the loaded rows with those on the page. `before`: the rows that were stored when the request was sent. Those
 * missing in the answer were deleted elsewhere.
 */
function mergeLoaded(
  date: string,
  before: readonly FoodRow[],
  rows: readonly Tables['food_logs']['row'][],
): void {
  const stored = rows.map(storedRow).map((row) => {
    const known = allRows().find((one) => isSameRow(one, row))
    return known?.isGone ? known : row
  })
  const others = allRows().filter(
    (row) =>
      !stored.some((one) => isSameRow(one, row)) &&
      (row.log_date !== date || !before.some((one) => isSameRow(one, row))),
  )
  setRows([...stored, ...others])
}

/** Returns the day's foods, without water. */
export const eatenFoods = (date: string): FoodRow[] =>
  foodRows(date).filter(({ meal_type }) => meal_type !== WATER)

/** Returns today's targets for a kind of day, 0 where there is none. Each day of a peak week has its own. */
export function targetsOn(today: Today, kind = dayKind(today)): Values {
  const onCard = valuesFrom((value) => app.clientData?.[`target_${value}`] ?? 0)
  const menu = { plan: nutritionPlanLocal(), day_targets: nutritionTargets() }
  return peakTargets(targetsOfDay(kind, onCard, menu), peakDayOn(today.date)?.day)
}

/** Returns what is left of the targets. Both are rounded first, so that the numbers on the screen add up. */
export function getRemaining(today: Today): Values {
  const eaten = macroSum(foodRows(today.date))
  const targets = targetsOn(today)
  return valuesFrom((value) => Math.round(targets[value]) - Math.round(eaten[value]))
}
