/** What the buyer sends in one message: who he is, how to reach him, and where the parcel goes. */
import { startOf } from '../jobs/names.ts'

interface Details {
  customer_name: string
  customer_phone: string
  address: string
}

/** On one line, with its leading 0: ten signs at least, blanks and dashes among them. */
const PHONE = /0\d[\d\- ]{7,}\d/

/** Null without a phone: nobody could reach him. */
export function readDetails(text: string): Details | null {
  const found = text.match(PHONE)?.[0]
  if (!found) return null
  const phone = digitsOf(found)
  const lines = text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  const nameAt = Math.max(
    0,
    lines.findIndex((line) => !/\d/.test(line)),
  )
  const rest = lines.filter((line, place) => place !== nameAt && !digitsOf(line).includes(phone))
  return {
    customer_name: startOf(lines[nameAt]!, 120),
    customer_phone: phone,
    address: startOf(rest.join(', ') || text, 400),
  }
}

const digitsOf = (text: string): string => text.replace(/[- ]/g, '')
