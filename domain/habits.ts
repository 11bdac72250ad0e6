/** The habits that a trainee ticked on one day. */
export interface HabitDay {
  water: boolean
  nutrition: boolean
  sleep: boolean
  activity: boolean
}

/** Returns the ticked share of all habits, from 0 to 1. Only reported days count; null when there are none. */
export function keptShare(days: readonly HabitDay[]): number | null {
  if (!days.length) return null
  const kept = days.flatMap(({ water, nutrition, sleep, activity }) => [water, nutrition, sleep, activity])
  return kept.filter(Boolean).length / kept.length
}

/** Returns `keptShare` in whole percent. */
export function adherence(days: readonly HabitDay[]): number | null {
  const share = keptShare(days)
  return share === null ? null : Math.round(share * 100)
}

export const adherenceTone = (percent: number): 'good' | 'warn' | 'bad' =>
  percent >= 70 ? 'good' : percent >= 40 ? 'warn' : 'bad'
