/*
 * Checks how a written request becomes a day's calories, a goal and a line of text for the coach.
 * The AI's record is read first, and the request's own words and the card fill in what it lacks.
 * The tables hold wordings that look alike but mean different things, so a change to a pattern
 * should keep every row.
 */
import { expect, test } from 'vitest'
import { goalAsked } from '../goal.ts'
import { caloriesWritten, understoodIn, understoodWords } from './menu-request.ts'

const card = { calories: 2230, protein: 160, carbs: 240, fat: 70 }

// 0 means that the request is not clear enough and the card or the AI decides. That covers ranges,
// deficits, single meals, calories burned, different days and implausible amounts such as 180. A
// number after a change wins over the earlier one: "1,400 … תעלה ל-1,900" gives 1900. If the
// earlier one is only called too low, neither counts.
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
  ['1,400 קלוריות זה מעט לה, תעלה ל-1,900', 1900],
  ['1,400 קלוריות, וזה מעט מדי', 0],
  ['היה על 2,500 קלוריות, תוריד ל-2,200 קלוריות', 2200],
  ['להעלות מ-1,400 ל-1,900 קלוריות', 1900],
  ['לא 2000 קלוריות אלא 2400', 2400],
  ['לא יותר מ-1,800 קלוריות', 1800],
  ['אסור לרדת מתחת ל-1,500 קלוריות', 0],
  ['תפריט 2200 קלוריות למסה בלי אגוזים', 2200],
  ['נגמר החיטוב, חוזרים ל 2,100', 2100],
])('%j names %i calories for the whole day', (request, calories) => {
  expect(caloriesWritten(request)).toBe(calories)
})

test('what the AI understood comes first, then the request’s own words, then the card', () => {
  const targetsOf = (record: object | null, request = '') => understoodIn(record, request, card).targets
  const targets = { calories: 1897, protein: 150, carbs: 200, fat: 55 }
  // The AI's 1897 stays, although the request's own words give 1,900.
  expect(targetsOf({ understood: 'wish', targets }, '1,400 קלוריות, זה דל. 1,900')).toEqual(targets)
  // Each of these records counts as saying nothing: no record, calories too low to be a day's, and
  // only zeros. The request's 1500 then replaces the card's 2230 and keeps only its protein;
  // without a request the whole card applies.
  for (const record of [null, { targets: { calories: 180 } }, { targets: { calories: 0, protein: 0 } }]) {
    expect(targetsOf(record, '1,500 קלוריות')).toEqual({ calories: 1500, protein: 160 })
    expect(targetsOf(record)).toEqual(card)
  }
  const days = { training: 2000, rest: 1500 }
  // Only the known kinds of day are kept from the AI's answer; the other keys are dropped.
  expect(targetsOf({ targets, days: { ...days, sunday: 1700, target: 'x' } })).toEqual({ ...targets, days })

  const goalOf = (record: object | null) => understoodIn(record, 'חיטוב', card).goal
  // An empty or unknown goal is still an answer and gives an empty text, even though the request
  // says "חיטוב". Only a missing goal lets the request's own words decide.
  expect([{ goal: 'mass' }, { goal: '' }, { goal: 'x' }, {}, null].map(goalOf)).toEqual([
    'mass',
    '',
    '',
    'cut',
    'cut',
  ])
})

test('one line says what was understood', () => {
  // The refusal is quoted in the request's words, and the calories come from the card. What the
  // trainee avoids isn't part of the line.
  expect(understoodWords(understoodIn(null, 'מניקה, אסור לה לרדת במשקל, בלי חלב', { calories: 2300 }))).toBe(
    'זוהתה בקשה לתפריט חדש — אסור לה לרדת במשקל, 2,300 קל׳',
  )
  expect(understoodWords(understoodIn({ understood: 'change' }, '', card))).toBe(
    'זוהתה בקשה לשנות את התפריט — 2,230 קל׳, חלבון 160, פחמימה 240, שומן 70',
  )
  // Calories per day replace the general 2000, which would otherwise appear twice.
  expect(
    understoodWords({
      kind: 'wish',
      targets: { calories: 2000, days: { training: 2000, rest: 1500 } },
      avoid: [],
      goal: 'cut',
      refused: [],
    }),
  ).toBe('זוהתה בקשה לתפריט חדש — חיטוב, ביום אימון: 2,000 קל׳, ביום מנוחה: 1,500 קל׳')
  // A written menu is kept as it is, so its line names no targets even when there are some.
  expect(understoodWords({ kind: 'menu', targets: card, avoid: [], goal: '', refused: [] })).toBe(
    'זוהה תפריט בבקשה — נשמר כלשונו',
  )
})

// `understoodIn` falls back on this reading when the AI names no goal. A refused or finished goal
// doesn't count, but one named after it does, with or without a comma: "סיים חיטוב עכשיו מסה"
// gives "mass". "בלי" before another word must not refuse the goal next to it, and "לאחרונה" must
// not be read like "אחרי".
test.each([
  ['תפריט חיטוב, 180 גרם חלבון ביום', 'cut'],
  ['בניית מסה לגבר 3 ארוחות ביום', 'mass'],
  ['ריקומפ, 4 ארוחות, בלי ביצים', 'recomp'],
  ['ירידה של 6 קילו עד החתונה, בלי בשר', 'cut'],
  ['מסה, דיאטה צמחונית', 'mass'],
  ['85 קילו, רוצה לעלות במסת שריר', 'mass'],
  ['דל פחמימה, 4 ארוחות', ''],
  ['סיים חיטוב, עכשיו מסה', 'mass'],
  ['סיים חיטוב עכשיו מסה', 'mass'],
  ['רוצה להתחטב', 'cut'],
  ['לשרוף שומן', 'cut'],
  ['שאהיה רזה לקיץ', 'cut'],
  ['מניקה, אסור לה לרדת במשקל', ''],
  ['מסה בלי אגוזים', 'mass'],
  ['תפריט בלי אגוזים למסה', 'mass'],
  ['החלמה מהפרעת אכילה, בלי דיאטה', ''],
  ['לא מסה! הוא רוצה להתחטב', 'cut'],
  ['אחרי חיטוב של חודשיים', ''],
  ['לאחרונה עלה, רוצה חיטוב', 'cut'],
])('the goal of %j is %j', (request, goal) => {
  expect(goalAsked(request)).toBe(goal)
})
