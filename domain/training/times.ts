/** Rest between sets and the estimated length of a workout. */

/** Rest times offered in the editor, in seconds. */
export const REST_CHOICES = [30, 45, 60, 75, 90, 105, 120, 150, 180, 240, 300] as const

/** Formats a rest time: "45 שנ׳", "2 דק׳", "1:15 דק׳". */
export function restText(seconds: number): string {
  if (seconds < 60) return `${seconds} שנ׳`
  const rest = seconds % 60
  const minutes = Math.floor(seconds / 60)
  return rest ? `${minutes}:${String(rest).padStart(2, '0')} דק׳` : `${minutes} דק׳`
}

/** Rounds the typed minutes. Returns undefined outside 5 to 300. */
export function estimatedMinutes(typed: number | null): number | undefined {
  const minutes = Math.round(typed ?? 0)
  return minutes >= 5 && minutes <= 300 ? minutes : undefined
}
