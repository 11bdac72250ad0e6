import { expect, test } from 'vitest'
import { foodKosherType, kosherGuard } from './kosher.ts'

test.each([
  ['טונה במים', 'meat'],
  ['חזה עוף צלוי', 'meat'],
  ['עוף ברוטב שמנת', 'dairy'],
  ['חלב 3%', 'dairy'],
  ['חלבון מי גבינה', 'dairy'],
  ['מעדן חלבון 0%', 'dairy'],
  ["קוטג' 5%", 'dairy'],
  ['חלבון ביצה', null],
  ['אבקת חלבון', null],
  // Their names don't say that they are milk.
  ['מעדן GO', 'dairy'],
  ['פסטו', 'dairy'],
  ['פנקייקים', 'dairy'],
  ['בולגרית 5%', 'dairy'],
  ['לבן 3%', 'dairy'],
  ['צ׳יזבורגר', 'dairy'],
  ['לחם לבן', null],
  ['שוקולד מריר', null],
  ['מלבין קפה', null],
  ['אבקת שוקו', null],
  ['מעדן סויה שוקולד', null],
  ['פסטו טבעוני', null],
  ['ספגטי בולונז', 'meat'],
  ['שניצל בפיתה', 'meat'],
  ['שניצל תירס', null],
  // The words for dairy also match inside other words. The food file's names avoid false matches.
  ['חלבונים', 'dairy'],
  ['בוטנים קלויים', 'dairy'],
  ['חלב סויה', 'dairy'],
  // Meat and fish are those that nobody gets who doesn't eat them.
  ['בקלה אפויה', 'meat'],
  ['נסיכת הנילוס', 'meat'],
  ['לחם דגנים', null],
  ['לחמנייה להמבורגר', null],
  ['אורז', null],
  ['', null],
])('%j is %j', (name, type) => {
  expect(foodKosherType(name)).toBe(type)
})

test('meat is not allowed in a meal with cheese, unless it replaces the cheese', () => {
  const items = [{ food: 'גבינה לבנה 5%' }, { food: 'לחם' }]
  expect((['meat', 'dairy', null] as const).map(kosherGuard(items))).toEqual([true, false, false])
  expect(kosherGuard(items, 'גבינה לבנה 5%')('meat')).toBe(false)
})
