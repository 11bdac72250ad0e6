import { expect, test } from 'vitest'
import { parseAiJson, readJsonList } from './read-json.ts'

test.each([
  ['Here is the plan: [{"day":"A"}] Good luck', [{ day: 'A' }]],
  ['```json\n[1, [2]]\n```', [1, [2]]],
  ['[]', []],
  ['I cannot do that', undefined],
  ['] and [', undefined],
])('the answer %j holds the list %j', (answer, list) => {
  expect(readJsonList(answer)).toEqual(list)
})

test('a list with invalid JSON throws and is not repaired', () => {
  expect(() => readJsonList('[{"day": "יום "א""}]')).toThrow(SyntaxError)
})

test.each([
  ['as it is', '[{"meal":"בוקר"}]', ['בוקר']],
  ['in a code fence, followed by a remark', '```json\n[{"meal":"בוקר"}]\n```\nבתיאבון [1]!', ['בוקר']],
  ['inside an object', '{"menu": [{"meal":"בוקר"}]}', ['בוקר']],
  ['with unescaped quotes and a trailing comma', '[{"meal":"פיתה 15 ס"מ", "a":"\\"",},]', ['פיתה 15 ס"מ']],
  ['when it was cut off', '[{"meal":"בוקר","items":[{"a":1}]},{"meal":"ערב","items":[{"a":1},', ['בוקר']],
])('a paid answer is parsed %s', (_, answer, meals) => {
  const { list } = parseAiJson({ text: answer, isCut: false }, 'תפריט')
  expect(list.map((meal) => (meal as { meal: string }).meal)).toEqual(meals)
})

test.each([
  ['אין לי אפשרות', 'ה-AI לא החזיר תפריט בפורמט צפוי'],
  ['[]', 'התשובה מה-AI לא תקינה'],
  ['[{"meal":"ס"מ"},{"meal":"ער', 'התשובה מה-AI לא תקינה'],
  ['[{"meal":"בו', 'התשובה מה-AI לא תקינה'],
])('the answer %j fails with: %s', (answer, message) => {
  expect(() => parseAiJson({ text: answer, isCut: false }, 'תפריט')).toThrow(message)
})
