/** Reads the buyer's name, phone and address from one message. */
import { withoutDirectionMarks } from '../../domain/direction-marks.ts'
import { isWholeNumber, nationalDigits, phoneDigits } from '../../domain/phone.ts'
import { startOf } from '../jobs/names.ts'

interface Details {
  customer_name: string
  customer_phone: string
  address: string
}

/**
 * On one line: at least ten characters with the leading 0, including spaces and dashes, or eight or nine digits after
 * Israel's country code, also with brackets, as in "+972 (0)52…".
 */
const PHONE = /(?:\+|\b00|\b)972[- ()]*(?:0[- ()]*)?\d(?:[- ()]*\d){7,8}(?!\d)|0\d[\d\- ]{7,}\d/

/** Returns null without a phone, because nobody could reach the buyer. */
export function readDetails(message: string): Details | null {
  const text = withPlainSigns(message)
  const found = text.match(PHONE)?.[0]
  // More digits on the phone's line are read as part of it.
  if (!found || !isWholeNumber(nationalDigits(found).slice(0, 10))) return null
  const lines = text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  const nameAt = Math.max(
    0,
    lines.findIndex((line) => !/\d/.test(line)),
  )
  const rest = lines.filter(
    (line, index) => index !== nameAt && !phoneDigits(line).includes(phoneDigits(found)),
  )
  return {
    customer_name: startOf(lines[nameAt]!, 120),
    customer_phone: nationalDigits(found),
    address: startOf(rest.join(', ') || text, 400),
  }
}

/** Numbers copied from a phone's contacts contain invisible marks of direction, and dashes and spaces that don't break. */
const withPlainSigns = (text: string): string =>
  withoutDirectionMarks(text)
    .replace(/[\u2010-\u2015]/g, '-')
    .replace(/[\u00a0\u202f]/g, ' ')
