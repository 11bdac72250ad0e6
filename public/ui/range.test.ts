/*
 * Runs texts through withRanges and takes the first value out of each template in the answer, so
 * that plain strings can be compared part by part, in order.
 */
import { expect, test } from 'vitest'
import { withRanges } from './range.ts'

test.each([
  ['מנוחה 10–15 שניות, 2.5–5%.', ['מנוחה ', '10–15', ' שניות, ', '2.5–5%', '.']],
  ['20/12–24/12', ['20/12–24/12']],
  ['28.12.2026–3.1.2027', ['28.12.2026–3.1.2027']],
  ['כ-1,500–2,000.5 קלוריות', ['כ-', '1,500–2,000.5', ' קלוריות']],
  ['3 — 5', ['3 — 5']],
])('in "%s", only ranges of numbers get their own direction', (text, parts) => {
  const texts = withRanges(text).map((part) =>
    typeof part === 'string' ? part : (part as { values: string[] }).values[0],
  )
  expect(texts).toEqual(parts)
})
