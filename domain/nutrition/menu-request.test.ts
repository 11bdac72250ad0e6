import { expect, test } from 'vitest'
import { caloriesWritten, goalAsked, understoodIn, understoodWords } from './menu-request.ts'

const card = { calories: 2230, protein: 160, carbs: 240, fat: 70 }

test.each([
  ['תפריט חיטוב, 1,500 קלוריות', 1500],
  ['3200 קל׳, 5 ארוחות', 3200],
  ['2000 קק״ל ליום', 2000],
  ['חיטוב בגירעון של 400 קלוריות', 0],
  ['היום הוא אוכל 2500 קלוריות', 0],
  ['פחות 1000 קלוריות', 0],
  ['1800-2000 קלוריות', 0],
  ['לרדת ל-1800 קלוריות', 1800],
  ['ארוחה אחת של 1000 קלוריות', 0],
  ['1500 קלוריות ביום מנוחה ו-2000 קלוריות ביום אימון', 0],
  ['180 קלוריות', 0],
  ['שורף 2,500 קלוריות ביום, חיטוב', 0],
  ['ארוחת צהריים 1200 קלוריות, והשאר קל', 0],
  ['התחזוקה שלו 2600 קל׳', 0],
  ['יום חופשי: 3000 קלוריות', 0],
  ['יותר חלבון, בלי ביצים, 2,100 קלוריות ביום.', 2100],
])('%j names %i calories for the whole day', (request, calories) => {
  expect(caloriesWritten(request)).toBe(calories)
})

test('the coach’s number comes first, then what the AI understood, then the card', () => {
  const targetsOf = (record: object | null, request = '') => understoodIn(record, request, card).targets
  const targets = { calories: 1800, protein: 150, carbs: 180, fat: 53 }
  expect(targetsOf({ understood: 'wish', targets })).toEqual(targets)
  expect(targetsOf({ understood: 'wish', targets }, '1,500 קלוריות')).toEqual({
    calories: 1500,
    protein: 150,
  })
  expect(targetsOf({ understood: 'wish', targets }, '1,800 קלוריות')).toEqual(targets)
  // Nobody eats 180 calories a day.
  expect(targetsOf({ understood: 'wish', targets: { calories: 180 } })).toEqual(card)
  expect(targetsOf(null)).toEqual(card)
  const days = { training: 2000, rest: 1500 }
  expect(targetsOf({ targets, days: { ...days, sunday: 1700, target: 'x' } })).toEqual({ ...targets, days })
})

test('one line says what was understood', () => {
  expect(understoodWords(understoodIn({ understood: 'change' }, '', card))).toBe(
    'זוהתה בקשה לשנות את התפריט — 2,230 קל׳, חלבון 160, פחמימה 240, שומן 70',
  )
  expect(
    understoodWords({
      kind: 'wish',
      targets: { calories: 2000, days: { training: 2000, rest: 1500 } },
      avoid: [],
    }),
  ).toBe('זוהתה בקשה לתפריט חדש — ביום אימון: 2,000 קל׳, ביום מנוחה: 1,500 קל׳')
  expect(understoodWords({ kind: 'menu', targets: card, avoid: [] })).toBe('זוהה תפריט בבקשה — נשמר כלשונו')
})

test.each([
  ['תפריט חיטוב, 180 גרם חלבון ביום', 'cut'],
  ['בניית מסה לגבר 3 ארוחות ביום', 'mass'],
  ['ריקומפ, 4 ארוחות, בלי ביצים', 'recomp'],
  ['ירידה של 6 קילו עד החתונה, בלי בשר', 'cut'],
  ['מסה, דיאטה צמחונית', 'mass'],
  ['85 קילו, רוצה לעלות במסת שריר', 'mass'],
  ['דל פחמימה, 4 ארוחות', ''],
  ['סיים חיטוב, עכשיו מסה', ''],
  ['רוצה להתחטב', 'cut'],
])('the goal of %j is %j', (request, goal) => {
  expect(goalAsked(request)).toBe(goal)
})
