/** Rest between sets and the estimated length of a workout. */

/** Seconds that the editor offers. */
export const REST_CHOICES = [30, 45, 60, 75, 90, 105, 120, 150, 180, 240, 300] as const

/** "45 שנ׳", "2 דק׳", "1:15 דק׳". */
export function fmtRest(seconds: number): string {
  if (seconds < 60) return `${seconds} שנ׳`
  const rest = seconds % 60
  const minutes = Math.floor(seconds / 60)
  return rest ? `${minutes}:${String(rest).padStart(2, '0')} דק׳` : `${minutes} דק׳`
}

/** Minutes as typed, to the nearest whole one; outside 5 to 300 there is no estimate. */
export function estimatedMinutes(typed: number | null): number | undefined {
  const minutes = Math.round(typed ?? 0)
  return minutes >= 5 && minutes <= 300 ? minutes : undefined
}
