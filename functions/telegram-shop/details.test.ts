/*
 * Checks how one free-form message is split into name, phone and address, and when it is refused.
 */
import { expect, test } from 'vitest'
import { readDetails } from './details.ts'

// Each row is the message, then the expected name, phone and address. The name is the first line
// without a digit, or else the first line. If no line remains for the address, the whole message
// is used.
test.each([
  ['נועה ברק\n052-5550123\nהרצל 12, חיפה', 'נועה ברק', '0525550123', 'הרצל 12, חיפה'],
  [' הרצל 12 \n\n052 555-0123\nנועה ברק\nחיפה', 'נועה ברק', '0525550123', 'הרצל 12, חיפה'],
  ['נועה\nטלפון: 04-8550123', 'נועה', '048550123', 'נועה\nטלפון: 04-8550123'],
  ['נועה 0525550123 הרצל 12', 'נועה 0525550123 הרצל 12', '0525550123', 'נועה 0525550123 הרצל 12'],
  // More digits on the phone's line are read as part of it, those on the next line are not.
  ['נועה\n052-5550123 12\n7', 'נועה', '052555012312', '7'],
  ['נועה\n+972 52 555 0123\nחיפה', 'נועה', '0525550123', 'חיפה'],
  ['נועה\n\u2066+972\u00a052\u2011555\u20110123\u2069\nחיפה', 'נועה', '0525550123', 'חיפה'],
  ['נועה\n00972-052-5550123\nחיפה', 'נועה', '0525550123', 'חיפה'],
  ['נועה\n+972 (0)52-555-0123\nחיפה', 'נועה', '0525550123', 'חיפה'],
  ['נועה\n(+972) 52 5550123\nחיפה', 'נועה', '0525550123', 'חיפה'],
  ['נועה\n97248550123\nחיפה', 'נועה', '048550123', 'חיפה'],
])('%j holds a name, a phone and an address', (text, customer_name, customer_phone, address) => {
  expect(readDetails(text)).toEqual({ customer_name, customer_phone, address })
})

test('returns null without a valid phone, and cuts long texts', () => {
  // "048550123" has nine characters and the pattern needs ten, which "04-8550123" above reaches
  // with its dash. "052-555 012" fits the pattern but isn't a whole number.
  for (const text of ['נועה\nהרצל 12', '048550123', '+972-52-555', '052-555 012', '052-555\n0123']) {
    expect([text, readDetails(text)]).toEqual([text, null])
  }
  const long = readDetails(`${'נ'.repeat(130)}\n0525550123\n${'ר'.repeat(500)}`)!
  expect([long.customer_name.length, long.address.length]).toEqual([120, 400])
})
