/** How well a trainee kept his habits on the days that he reported. */
export interface HabitDay {
  water: boolean
  nutrition: boolean
  sleep: boolean
  activity: boolean
}

/** Percent of what could be ticked; null when he reported nothing. Days without a report do not count. */
export function adherence(days: readonly HabitDay[]): number | null {
  if (!days.length) return null
  const kept = days.flatMap(({ water, nutrition, sleep, activity }) => [water, nutrition, sleep, activity])
  return Math.round((kept.filter(Boolean).length / kept.length) * 100)
}

export const adherenceTone = (percent: number): '' | 'warn' | 'bad' =>
  percent >= 70 ? '' : percent >= 40 ? 'warn' : 'bad'
