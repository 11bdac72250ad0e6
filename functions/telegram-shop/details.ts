/** Reads the buyer's name, phone and address from one message. */
import { startOf } from '../jobs/names.ts'

interface Details {
  customer_name: string
  customer_phone: string
  address: string
}

/** On one line and with its leading 0: at least ten characters, including spaces and dashes. */
const PHONE = /0\d[\d\- ]{7,}\d/

/** Returns null without a phone, because nobody could reach the buyer. */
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
  const rest = lines.filter((line, index) => index !== nameAt && !digitsOf(line).includes(phone))
  return {
    customer_name: startOf(lines[nameAt]!, 120),
    customer_phone: phone,
    address: startOf(rest.join(', ') || text, 400),
  }
}

const digitsOf = (text: string): string => text.replace(/[- ]/g, '')
