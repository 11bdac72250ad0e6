import { expect, test } from 'vitest'
import { goalAsked, looksLikeMenu, type Targets, targetsFor } from './menu-request.ts'

const card = { calories: 2230, protein: 160, carbs: 240, fat: 70 }
const { calories, protein } = card

test.each<[request: string, isWritten: boolean, goal: string, targets: Targets]>([
  ['תפריט חיטוב, 180 גרם חלבון ביום', false, 'cut', { calories, protein: 180 }],
  ['180 גרם חלבון ו-200 גרם פחמימה', false, '', { calories, protein: 180, carbs: 200 }],
  ['חלבון 180, פחמימה 200, שומן 60', false, '', { calories: 2060, protein: 180, carbs: 200, fat: 60 }],
  ['מסה, 3,200 קלוריות, 5 ארוחות', false, 'mass', { calories: 3200, protein }],
  ['2000 קל׳ ו-150 ג׳ חלבון, בלי לחם', false, '', { calories: 2000, protein: 150 }],
  ['חלבון: 170 גרם. שומן: עד 60 גרם', false, '', { calories, protein: 170, fat: 60 }],
  ['בניית מסה לגבר 3 ארוחות ביום', false, 'mass', card],
  ['דיאטה לאישה בת 40, אוהבת סלטים', false, 'cut', card],
  ['ריקומפ, 4 ארוחות, בלי ביצים', false, 'recomp', card],
  ['30 גרם חלבון בכל ארוחה ו-40 גרם פחמימה בבוקר', false, '', card],
  ['חיטוב בגירעון של 400 קלוריות', false, 'cut', card],
  ['2.2 גרם חלבון לקילו, בלי פחמימה 3 שעות לפני השינה', false, '', { calories, protein: 176 }],
  ['גבינה 5% שומן בבוקר, 40% פחמימה', false, '', card],
  ['תפריט טבעוני עם 30 גרם אבקת חלבון אחרי אימון', false, '', card],
  ['אופציה אחת לבוקר עם 150 גרם קוטג׳', false, '', card],
  ['תן לי כמה אופציות ואפשרויות', false, '', card],
  ['בכל ארוחה 35 גרם חלבון ו-40 גרם פחמימה, אחרי האימון 50 גרם פחמימה', false, '', card],
  ['40 גרם פחמימה אחרי האימון', false, '', card],
  [
    "1650 קל, חלבונים 130, פחמ' 150, שומן לא יותר מ-55",
    false,
    '',
    { calories: 1650, protein: 130, carbs: 150, fat: 55 },
  ],
  ['חלבון 160-180 גרם, פחמימה 200-220 גרם', false, '', { calories, protein: 180, carbs: 220 }],
  ['תוריד לו 200 קלוריות', false, '', { calories: 2030, protein }],
  ['להוריד 1800 קלוריות', false, '', { calories: 1800, protein }],
  ['להוסיף 50 גרם פחמימה, לפחות 170 גרם חלבון', false, '', { calories: 2430, protein: 170, carbs: 290 }],
  ['תעלה את החלבון ל-180', false, '', { calories, protein: 180 }],
  ['להוריד פחמימות ל-150 גרם', false, '', { calories, protein, carbs: 150 }],
  ['עתיר חלבון ל-1800 קלוריות', false, '', { calories: 1800, protein }],
  ['2400 קק״ל, חלוקה 40/30/30', false, '', { calories: 2400 }],
  ['דל פחמימה, 4 ארוחות', false, '', { calories, protein }],
  ['ירידה של 6 קילו עד החתונה, בלי בשר', false, 'cut', card],
  ['מסה, דיאטה צמחונית', false, 'mass', card],
  ['85 קילו, רוצה לעלות במסת שריר', false, 'mass', card],
  ['בוקר שייק, צהריים עוף 200 אורז 150', true, '', card],
  ['כמו שכתבתי: בוקר יוגורט ופרי, צהריים עוף ואורז, ערב סלט טונה', true, '', card],
  ['בוקר 3 ביצים ו-2 פרוסות לחם, צהריים 200 גרם עוף', true, '', card],
  ['בוקר: 200 גרם חלבון ביצה, 40 גרם שיבולת שועל', true, '', card],
  ['בוקר אופציה 1 ביצים', true, '', card],
  ['אפשרות שנייה: טונה', true, '', card],
  ['אופצייה עם ביצים או אפשרות עם טונה', true, '', card],
  ['200 מ"ל חלב, 30ג׳ שיבולת', true, '', card],
])(
  '%j is a written menu: %s. Its goal is %j, and the targets are %j',
  (request, isWritten, goal, targets) => {
    expect([looksLikeMenu(request), goalAsked(request)]).toEqual([isWritten, goal])
    expect(targetsFor(request, card, 80)).toEqual(targets)
  },
)
