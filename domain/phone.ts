/** Converts phone numbers from the way people write them to the form that call and chat links need. */

const ISRAEL = '972'

/** Tells a phone number from other text in a phone field: only digits, spaces, brackets, plus signs and hyphens. */
export const isPhone = (text: string): boolean => /^[\d\s()+-]*\d[\d\s()+-]*$/.test(text)

export const phoneDigits = (text: string | null | undefined): string => (text ?? '').replace(/\D/g, '')

/** Returns the digits to search by: "+972 52-555-0201" and "052 5550201" both become "0525550201". */
export const nationalDigits = (text: string | null | undefined): string =>
  phoneDigits(text).replace(/^(00)?9720?/, '0')

/**
 * Returns whether a number has all its digits, so that somebody can call back. Israeli mobile numbers have ten digits. Other
 * Israeli numbers have nine, or ten if they begin with 07, and an extension may follow.
 */
export const isWholeNumber = (text: string): boolean =>
  phoneDigits(text).length <= 15 && /^(05\d{8}|07\d{8,}|0[^57]\d{7,}|[^0]\d{8,})$/.test(nationalDigits(text))

/**
 * Returns the number in international form, digits only, for a click-to-chat link; empty when the text has no digits.
 * An Israeli number may be written with its leading 0, without it, or in international form. A foreign number keeps
 * its digits.
 */
export function internationalPhone(text: string | null | undefined): string {
  const number = phoneDigits(text).replace(/^00/, '')
  if (!number) return ''
  if (number.startsWith('0')) return ISRAEL + number.slice(1)
  const international = number.length > 10 || /^[\s(]*(\+|00)/.test(text ?? '')
  // "+972 (0)50…" keeps the leading 0 after the country code.
  return international ? number.replace(/^9720/, ISRAEL) : ISRAEL + number
}

/** Returns a link that opens a chat with a number in international form, and fills in `text` if given. */
export const chatLink = (number: string, text?: string): string =>
  `https://wa.me/${number}${text === undefined ? '' : `?text=${encodeURIComponent(text)}`}`
