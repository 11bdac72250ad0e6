/*
 * Feeds whole requests to `equipmentIn` and sifts five sample names through the `fits` it returns.
 * Each row gives the expected `isAll`, null if the request names no equipment, and the words of
 * the names that remain.
 */
import { expect, test } from 'vitest'
import { equipmentIn } from './equipment.ts'

const exercises = ['גומייה', 'משקולות', 'מוט', 'מכונה', 'כבל'].map((equipment) => `תרגיל עם ${equipment}`)

test.each([
  ['מתאמן בבית עם משקולות יד וגומיות בלבד, 30 דקות', true, 'גומייה משקולות'],
  ['3 אימונים ביתיים, יש לה גומיות ומוט מתח', true, 'גומייה'],
  ['בבית, בלי ציוד', true, ''],
  ['רק עם משקולות', true, 'משקולות'],
  // The gym's other equipment stays.
  ['חדר כושר, גם עם גומיות בבית', false, 'גומייה'],
  ['4 ימים, להוסיף תרגיל בכבלים', false, 'כבל'],
  // Nothing about equipment.
  ['4 ימים, יש לה ילדים בבית ומוטיבציה נמוכה', null, ''],
  ['עובד בבית חולים, אימונים קצרים, בלי מכונות', null, ''],
])('%s', (request, isAll, fitting) => {
  const equipment = equipmentIn(request)
  expect(equipment?.isAll ?? null).toBe(isAll)
  const names = exercises.filter((name) => equipment?.fits(name)).map((name) => name.split(' ').at(-1))
  expect(names.join(' ')).toBe(fitting)
  // A push-up names no equipment, so it fits at home but isn't added to a gym request.
  if (equipment) expect(equipment.fits('שכיבות סמיכה')).toBe(isAll)
})
