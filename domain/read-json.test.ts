import { expect, test } from 'vitest'
import { readJsonList } from './read-json.ts'

test.each([
  ['Here is the plan: [{"day":"A"}] Good luck', [{ day: 'A' }]],
  ['```json\n[1, [2]]\n```', [1, [2]]],
  ['[]', []],
  ['I cannot do that', undefined],
  ['] and [', undefined],
])('from %j the list %j is read', (answer, list) => {
  expect(readJsonList(answer)).toEqual(list)
})

test('a broken list is refused, not guessed at', () => {
  expect(() => readJsonList('[{"day": "יום "א""}]')).toThrow(SyntaxError)
})
