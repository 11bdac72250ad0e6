/** The coach's plan for the week before a competition. On its days, its amounts are the trainee's targets. */
import { daysBetween } from './calendar.ts'
import { recordIn, textOf } from './json.ts'
import { number } from './numbers.ts'
import { energyOf } from './nutrition/macro-score.ts'
import { MACROS, type Values } from './nutrition/menu.ts'

/** Amounts, exactly as the coach typed them. */
export type PeakDay = Partial<Record<(typeof AMOUNTS)[number], string>>
const AMOUNTS = ['sodium_mg', 'protein_g', 'carbs_g', 'fat_g', 'water_l', 'menu'] as const

/** Reads a stored day. Amounts that it lacks are empty. */
export const readPeakDay = (stored: unknown): Required<PeakDay> =>
  Object.fromEntries(AMOUNTS.map((amount) => [amount, textOf(recordIn(stored)[amount])])) as Required<PeakDay>

interface PeakWeekRow {
  peak_week_start: string | null
  stage_date: string | null
  days: unknown
}

/** Returns the plan's entry for a day, with its index from 0 to 6. Null if there is none. */
export function peakDayOn(date: string, row: PeakWeekRow | null | undefined) {
  if (!row?.peak_week_start || !Array.isArray(row.days)) return null
  const index = daysBetween(row.peak_week_start, date)
  const stored = index >= 0 && index < 7 ? row.days[index] : null
  if (!stored) return null
  return { day: readPeakDay(stored), index, stage: row.stage_date }
}

/** Returns a typed amount as a number, or null if the coach typed none. */
export function amountTyped(typed = ''): number | null {
  const text = typed.replace(',', '').trim()
  return text && Number.isFinite(Number(text)) ? Number(text) : null
}

/** More than this in one day is a typing error, and dangerous. */
const MOST = { water_l: [10, 'ליטר מים'], sodium_mg: [10_000, 'מ״ג מלח'] } as const

/** Says which amount of water or salt is dangerous: "עד 10 ליטר מים ביום". Returns undefined if none is. */
export function dangerIn(day: PeakDay): string | undefined {
  const found = Object.entries(MOST).find(
    ([amount, [most]]) => (amountTyped(day[amount as keyof typeof MOST]) ?? 0) > most,
  )
  return found && `עד ${number(found[1][0])} ${found[1][1]} ביום`
}

/** Replaces the trainee's daily targets with the day's amounts. The calories follow from them. 0 means no target. */
export function peakTargets(daily: Values, day: PeakDay | undefined): Values {
  const peak = Object.fromEntries(
    MACROS.map((macro) => [macro, amountTyped(day?.[`${macro}_g`])]).filter(([, grams]) => grams !== null),
  ) as Partial<Values>
  if (!Object.keys(peak).length) return daily
  const macros = { ...daily, ...peak }
  const isWhole = MACROS.every((macro) => macro in peak || daily[macro])
  return { ...macros, calories: isWhole ? energyOf(macros) : daily.calories }
}
