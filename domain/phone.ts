/** Phone numbers as people write them, and as links for calls and messages need them. */

const ISRAEL = '972'

/** Only digits, blanks, brackets, plus and hyphens. Anything else in a phone field is some other text. */
export const isPhone = (text: string): boolean => /^[\d\s()+-]*\d[\d\s()+-]*$/.test(text)

export const phoneDigits = (text: string | null | undefined): string => (text ?? '').replace(/\D/g, '')

/** What a number is found by, however it is written: "+972 52-555-0201" and "052 5550201" are both "0525550201". */
export const nationalDigits = (text: string | null | undefined): string =>
  phoneDigits(text).replace(/^(00)?9720?/, '0')

/**
 * The number in international form, digits only, for a click-to-chat link; empty when there are none.
 * An Israeli number may come with its 0, without it, or in international form; a number of another
 * country keeps its digits.
 */
export function internationalPhone(text: string | null | undefined): string {
  const number = phoneDigits(text).replace(/^00/, '')
  if (!number) return ''
  if (number.startsWith('0')) return ISRAEL + number.slice(1)
  const international = number.length > 10 || /^[\s(]*(\+|00)/.test(text ?? '')
  // "+972 (0)50…" writes the inner 0 too.
  return international ? number.replace(/^9720/, ISRAEL) : ISRAEL + number
}

/** Opens a chat with a number in international form, with a text already written where there is one. */
export const chatLink = (number: string, text?: string): string =>
  `https://wa.me/${number}${text === undefined ? '' : `?text=${encodeURIComponent(text)}`}`
