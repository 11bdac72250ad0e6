/*
 * Runs AI answers through `markedParts` and writes the bold parts in angle brackets to compare
 * them with the expected text. The same text without its brackets is what `withoutMarks` must
 * return, so one row covers both functions.
 */
import { expect, test } from 'vitest'
import { markedParts, withoutMarks } from './emphasis.ts'

// The asterisk of 70*8 stays even inside a bold part, because only runs of two or three end it.
test.each([
  ['**💪 מה התחזק**\n- **היפ טראסט:** 55 → 60 ק״ג', '<💪 מה התחזק>\n• <היפ טראסט:> 55 → 60 ק״ג'],
  ['## **⚠️ מה תקוע**\n* חתירה\n---\nסוף', '<⚠️ מה תקוע>\n• חתירה\nסוף'],
  ['1. **לשבור את הקיפאון:** ב**חזה** וב*גב*', '1. <לשבור את הקיפאון:> ב<חזה> וב*גב*'],
  ['*חשוב* מאוד, ***עכשיו***', '<חשוב> מאוד, <עכשיו>'],
  ['סטים: 60*8, 65*8 ו-**70*8** ק"ג', 'סטים: 60*8, 65*8 ו-<70*8> ק"ג'],
  // Cut off inside a bold part.
  ['**🎯 המלצות** ואז **כתף', '<🎯 המלצות> ואז כתף'],
  ['-5 מעלות, 3 - 4 חזרות', '-5 מעלות, 3 - 4 חזרות'],
])('%s: bold is drawn, and a message has no marks', (answer, drawn) => {
  const parts = markedParts(answer)
  expect(parts.map(({ text, isBold }) => (isBold ? `<${text}>` : text)).join('')).toBe(drawn)
  expect(withoutMarks(answer)).toBe(drawn.replace(/[<>]/g, ''))
})
