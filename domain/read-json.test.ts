import { expect, test } from 'vitest'
import { parseAiJson, readJsonList } from './read-json.ts'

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

test.each([
  ['as it is', '[{"meal":"בוקר"}]', ['בוקר']],
  ['in a fence, with a remark behind it', '```json\n[{"meal":"בוקר"}]\n```\nבתיאבון [1]!', ['בוקר']],
  ['within a record', '{"menu": [{"meal":"בוקר"}]}', ['בוקר']],
  ['with bare quotes and a comma too many', '[{"meal":"פיתה 15 ס"מ", "a":"\\"",},]', ['פיתה 15 ס"מ']],
  ['cut off', '[{"meal":"בוקר","items":[{"a":1}]},{"meal":"ערב","items":[{"a":1},', ['בוקר']],
])('a paid answer is read %s', (_, answer, meals) => {
  expect(parseAiJson(answer, 'תפריט').map((meal) => (meal as { meal: string }).meal)).toEqual(meals)
})

test.each([
  ['אין לי אפשרות', 'ה-AI לא החזיר תפריט בפורמט צפוי'],
  ['[]', 'התשובה מה-AI לא תקינה'],
  ['[{"meal":"ס"מ"},{"meal":"ער', 'התשובה מה-AI לא תקינה'],
  ['[{"meal":"בו', 'התשובה מה-AI לא תקינה'],
])('of %j nothing can be read: %s', (answer, message) => {
  expect(() => parseAiJson(answer, 'תפריט')).toThrow(message)
})
