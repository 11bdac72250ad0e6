/*
 * Checks how a list of records is pulled out of the free text that an AI writes around it. The
 * strict reader must throw on broken JSON, while the parser for paid answers repairs it or keeps
 * the complete records. The fixtures `said` and `meals` are serialised in several layouts, which
 * must all come back as one flat list.
 */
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

// In the cut-off answer, the `}` of an inner item only brings the depth from 4 to 3. Just the one
// that returns to depth 1 ends a record, so the evening meal is dropped whole.
test.each([
  ['as it is', '[{"meal":"בוקר"}]', ['בוקר']],
  ['in a code fence, followed by a remark', '```json\n[{"meal":"בוקר"}]\n```\nבתיאבון [1]!', ['בוקר']],
  ['inside an object', '{"menu": [{"meal":"בוקר"}]}', ['בוקר']],
  [
    'inside an object, with an unescaped quote',
    '```json\n{"menu":\n[{"meal":"פיתה 15 ס"מ"}]\n}\n```',
    ['פיתה 15 ס"מ'],
  ],
  ['with unescaped quotes and a trailing comma', '[{"meal":"פיתה 15 ס"מ", "a":"\\"",},]', ['פיתה 15 ס"מ']],
  ['when it was cut off', '[{"meal":"בוקר","items":[{"a":1}]},{"meal":"ערב","items":[{"a":1},', ['בוקר']],
])('a paid answer is parsed %s', (_, answer, meals) => {
  const { list } = parseAiJson({ text: answer, isCut: false }, 'תפריט')
  expect(list.map((meal) => (meal as { meal: string }).meal)).toEqual(meals)
})

/**
 * `avoid` holds strings, so the search for an inner list, which needs a `{` after the `[`, passes
 * over it and finds the meals.
 */
const said = { understood: 'wish', targets: { calories: 1600 }, avoid: ['דגים'] }
const meals = [
  { meal: 'בוקר', items: [{ food: 'ביצה' }], variants: [{ items: [{ food: 'לחם' }] }] },
  { meal: 'ערב' },
]

test.each([
  ['as asked for', [said, ...meals]],
  ['as one record', { ...said, meals }],
  ['as one record in a list', [{ ...said, days: meals }]],
  ['apart', { understood: said, meals }],
])('what the AI has understood comes first, whether it writes the meals %s', (_, answer) => {
  const text = JSON.stringify(answer, null, 1)
  expect(parseAiJson({ text, isCut: false }, 'תפריט')).toEqual({ list: [said, ...meals], isCut: false })
  expect(readJsonList(`בבקשה: ${text}`)).toEqual([said, ...meals])
  // The cut falls inside the second meal's name, which leaves a quote open and the first meal as
  // the last complete record.
  const cut = { text: text.slice(0, text.indexOf('ערב')), isCut: true }
  expect(parseAiJson(cut, 'תפריט')).toEqual({ list: [said, meals[0]], isCut: true })
})

test('what the AI has understood may stand before the list, or alone', () => {
  const [first, list] = [JSON.stringify(said), JSON.stringify(meals)]
  expect(parseAiJson({ text: `${first}\n${list}`, isCut: false }, '').list).toEqual([said, ...meals])
  const alone = '```json\n{"understood": "change", "avoid": []}\n```'
  expect(parseAiJson({ text: alone, isCut: false }, '')).toEqual({
    list: [{ understood: 'change', avoid: [] }],
    isCut: false,
  })
  // Nothing of an answer is left out silently.
  const lines = `${first}\n${meals.map((meal) => JSON.stringify(meal)).join('\n')}`
  // Records follow without a list around them, so the text stays as it is. Its first "[" is then
  // that of `avoid`, which holds no record to salvage.
  expect(() => parseAiJson({ text: lines, isCut: false }, '')).toThrow('לא תקינה')
})

// Repaired text counts only if its list is closed. The third answer is both misquoted and cut off,
// so not even its first meal is kept.
test.each([
  ['אין לי אפשרות', 'ה-AI לא החזיר תפריט בפורמט צפוי'],
  ['[]', 'התשובה מה-AI לא תקינה'],
  ['[{"meal":"ס"מ"},{"meal":"ער', 'התשובה מה-AI לא תקינה'],
  ['[{"meal":"בו', 'התשובה מה-AI לא תקינה'],
])('the answer %j fails with: %s', (answer, message) => {
  expect(() => parseAiJson({ text: answer, isCut: false }, 'תפריט')).toThrow(message)
})
