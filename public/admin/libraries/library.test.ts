/*
 * Checks the order of the groups that `inGroups` returns, with and without a given order. Each row
 * is a group and a name split from one string, and the expected result is one line of text.
 */
import { expect, test } from 'vitest'
import { inGroups } from './library.ts'

test.each([
  [
    'in the order of the library, others last',
    ['ירקות', 'בשרי'],
    'ירקות: גזר, תרד | בשרי: עוף | תבלינים: כמון | אחר: מים',
  ],
  ['sorted by name', undefined, 'אחר: מים | בשרי: עוף | ירקות: גזר, תרד | תבלינים: כמון'],
])('groups rows, %s', (_case, order, shown) => {
  const rows = ['תבלינים כמון', 'ירקות גזר', 'אחר מים', 'בשרי עוף', 'ירקות תרד'].map((row) => row.split(' '))
  const groups = inGroups(rows, ([group]) => group!, order)
  expect(
    groups.map(([group, rows]) => `${group}: ${rows.map(([, name]) => name).join(', ')}`).join(' | '),
  ).toBe(shown)
})
