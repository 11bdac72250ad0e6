/** Writes sums of money the same way on every screen, on paper and in messages. */
import { onFirstUse } from './on-first-use.ts'

const format = (decimals: number) =>
  onFirstUse(
    () =>
      new Intl.NumberFormat('he-IL', { minimumFractionDigits: decimals, maximumFractionDigits: decimals }),
  )
const whole = format(0)
const withAgorot = format(2)

/** 14850 → "14,850", 99.9 → "99.90". Without the shekel sign, because some texts have it first. */
export function sumText(amount: number): string {
  // Most sums are small and whole. For them, skip creating a formatter, which is slow on a phone.
  if (Number.isInteger(amount) && amount >= 0 && amount < 1000) return String(amount)
  return (Math.round(amount * 100) % 100 ? withAgorot() : whole()).format(amount)
}
