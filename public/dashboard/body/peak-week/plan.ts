/** The coach's plan for the week before a competition. On its days, its amounts are the trainee's targets. */
import { daysBetween } from '../../../../domain/calendar.ts'
import { recordIn, textOf } from '../../../../domain/json.ts'
import { sb } from '../../../backend.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { type App, app, asTrainee } from '../../state.ts'

/** Amounts, exactly as the coach typed them. */
export type PeakDay = Partial<Record<(typeof AMOUNTS)[number], string>>
const AMOUNTS = ['sodium_mg', 'protein_g', 'carbs_g', 'fat_g', 'water_l', 'menu'] as const

interface PeakWeek {
  start: string | null
  stage: string | null
  days: readonly (PeakDay | null)[]
}

export const peakWeek = reading(async (_: App) =>
  mapAnswer(
    await asTrainee((email) =>
      sb
        .from('peak_week_plans')
        .select('peak_week_start,stage_date,days')
        .eq('client_email', email)
        .maybeOne(),
    ),
    (row): PeakWeek | null =>
      row && {
        start: row.peak_week_start,
        stage: row.stage_date,
        days: Array.isArray(row.days) ? row.days.map(readDay) : [],
      },
  ),
)

const readDay = (stored: unknown): PeakDay | null =>
  stored ? Object.fromEntries(AMOUNTS.map((amount) => [amount, textOf(recordIn(stored)[amount])])) : null

export const isPeaking = (): boolean => app.clientData?.goal === 'peak_week'

export const loadPeakWeekClient = async (): Promise<unknown> => isPeaking() && peakWeek.load(app)

/** Returns the plan's entry for a day, with its index from 0 to 6. Null if there is none. */
export function peakDayOn(date: string): { day: PeakDay; index: number; stage: string | null } | null {
  const plan = isPeaking() ? peakWeek.of(app) : null
  if (!plan?.start) return null
  const index = daysBetween(plan.start, date)
  const day = index >= 0 && index < 7 ? plan.days[index] : null
  return day ? { day, index, stage: plan.stage } : null
}

/** Returns an amount of a day's entry, or null if the coach typed none. */
export function peakAmountOn(date: string, amount: Exclude<keyof PeakDay, 'menu'>): number | null {
  const typed = peakDayOn(date)?.day[amount]?.replace(',', '').trim()
  return typed && Number.isFinite(Number(typed)) ? Number(typed) : null
}
