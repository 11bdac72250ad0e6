/** "14", or "14 ימים": the number that the answer begins with. Null unless it is from 1 to 365. */
export function typedDays(text: string): number | null {
  const days = Number.parseInt(text, 10)
  return days >= 1 && days <= 365 ? days : null
}
