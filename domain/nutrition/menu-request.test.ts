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
