/** How well a trainee kept his habits on the days that he reported. */
export interface HabitDay {
  water: boolean
  nutrition: boolean
  sleep: boolean
  activity: boolean
}

/** From 0 to 1, of all that could be ticked; null when he reported nothing. Days without a report do not count. */
export function keptShare(days: readonly HabitDay[]): number | null {
  if (!days.length) return null
  const kept = days.flatMap(({ water, nutrition, sleep, activity }) => [water, nutrition, sleep, activity])
  return kept.filter(Boolean).length / kept.length
}

/** In whole percent. */
export function adherence(days: readonly HabitDay[]): number | null {
  const share = keptShare(days)
  return share === null ? null : Math.round(share * 100)
}

export const adherenceTone = (percent: number): 'good' | 'warn' | 'bad' =>
  percent >= 70 ? 'good' : percent >= 40 ? 'warn' : 'bad'
