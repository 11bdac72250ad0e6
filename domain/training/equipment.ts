/** Finds the exercises for the equipment that a request names: "מתאמן בבית עם משקולות וגומיות". */
import { wishesIn } from '../request-clauses.ts'

/** How requests name a kind of equipment, and how exercises do. */
const EQUIPMENT: readonly (readonly [asked: string, named: string])[] = [
  ['גומי|band', 'גומי'],
  ['משקול|דמבל|dumbbell', 'משקול|דמבל|ארנולד|גובלט'],
  ['קטלבל|kettlebell', 'קטלבל'],
  ['trx|רצועות', 'trx'],
  [
    '(?:ב|ה)?מוט(?! מתח)|barbell',
    'מוט(?! מתח| נמוך)|בנצ?ץ? פרס|פנדליי|זרצר|ראק פול|דדליפט קלאסי|סומו דד|טי באר|לנדמיין|jm',
  ],
  ['מכונ|מכשיר|machine', 'מכונ|מכשיר|סמית|האק|פק דק|לג פרס|כיסא כומר|בחגורה|מזחלת|ghd'],
  ['כבל|פולי|cable', 'כבל|פולי|קרוס ?אובר|פול ?אובר'],
]

const AT_HOME = /(?<!\p{L})(?:בבית|ביתי(?:ים|ת)?|במלון|בפארק|at home)(?!\p{L})/iu
const IN_GYM = /חדר ה?כושר|(?<!\p{L})ב?מכון|gym/iu
const kinds = EQUIPMENT.map(([asked]) => `(?<!\\p{L})[ובה]?(?:${asked})\\p{L}*`).join('|')
/** "משקולות יד וגומיות בלבד", "רק עם גומיות" */
const NOTHING_ELSE = new RegExp(`(?:${kinds})(?: יד)? בלבד|רק (?:עם )?(?:${kinds})|only (?:${kinds})`, 'iu')

interface Equipment {
  /** There is no other equipment, as at home. */
  isAll: boolean
  /** Tells by an exercise's name whether it is done with the equipment. */
  fits(name: string): boolean
}

/** Returns null if the request names no equipment. */
export function equipmentIn(request: string): Equipment | null {
  const wishes = wishesIn(request)
  const has = EQUIPMENT.map(([asked]) => new RegExp(`(?<!\\p{L})[ובה]?(?:${asked})`, 'iu').test(wishes))
  const isAll = !IN_GYM.test(wishes) && (AT_HOME.test(wishes) || NOTHING_ELSE.test(wishes))
  if (!isAll && !has.includes(true)) return null
  return {
    isAll,
    fits(name) {
      const needed = EQUIPMENT.flatMap(([, named], kind) =>
        new RegExp(named, 'iu').test(name) ? [kind] : [],
      )
      // An exercise that names none is done with the body alone.
      return needed.length ? needed.every((kind) => has[kind]) : isAll
    },
  }
}
