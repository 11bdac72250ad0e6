/** Formats sums, and reads typed numbers and sums, as people in Israel write them. */
import { withoutDirectionMarks } from '../../domain/direction-marks.ts'
import { sumText } from '../../domain/sums.ts'

/** 14850 → "14,850 ₪", 249.9 → "249.90 ₪". */
export const inShekels = (amount: number): string => `${sumText(amount)} ₪`

/** The same for reports on the business: 14850 → "₪14,850", -250 → "-₪250". */
export const reportSum = (amount: number): string =>
  `${amount < 0 ? '\u200e-' : ''}₪${sumText(Math.abs(amount))}`

/**
 * Reads a typed number: "72,5" and "72.5" are the same. Returns null for an empty text, and NaN if it isn't a number.
 * In a `whole` number, a comma before three digits separates thousands: "1,500" calories are not one and a half.
 */
export function readNumber(text: string, whole = false): number | null {
  const typed = plainOf(text)
  if (!typed) return null
  const groups = whole || (typed.includes(',') && typed.includes('.'))
  const plain = groups ? typed.replace(/,(?=\d{3}(?!\d))/g, '') : typed
  return /^-?(\d+([.,]\d*)?|[.,]\d+)$/.test(plain) ? Number(plain.replace(',', '.')) : Number.NaN
}

/**
 * Reads a typed whole number. A point or a comma before exactly three digits separates thousands: "8.500" steps are
 * eight and a half thousand. Other decimals are dropped: "1.5" is 1.
 */
export function readWhole(text: string): number | null {
  const value = readNumber(text.replace(/\.(?=\d{3}(?!\d))/g, ','), true)
  return value === null ? null : Math.trunc(value)
}

/**
 * Reads a typed sum. A comma before exactly three digits separates thousands; before fewer digits it is a decimal
 * point: "1,500" is fifteen hundred shekels, "99,9" is 99.90. Returns null for an empty text, and NaN for anything
 * else, including the ambiguous "1.500".
 */
export function readMoney(text: string): number | null {
  const typed = plainOf(text)
  if (!typed) return null
  const isGrouped = /^-?[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(typed)
  const plain = isGrouped ? typed.replaceAll(',', '') : typed.replace(',', '.')
  return /^-?(\d+(\.\d{0,2})?|\.\d{1,2})$/.test(plain) ? Number(plain) : Number.NaN
}

/** Removes what copied amounts may contain: spaces, the shekel sign and a typographic minus. */
const plainOf = (text: string): string =>
  withoutDirectionMarks(text).replace(/[\s₪]/g, '').replace(/[−–]/, '-')
