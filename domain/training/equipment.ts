/** Finds the exercises for the equipment that a request names: "מתאמן בבית עם משקולות וגומיות". */
import { clausesIn, wishesIn } from '../request-clauses.ts'

/** How requests name a kind of equipment, and how exercises do. */
const EQUIPMENT: readonly (readonly [asked: string, named: string])[] = [
  ['גומי|band', 'גומי'],
  ['משקול|דמבל|dumbbell', 'משקול|דמבל|ארנולד|גובלט'],
  ['קטלבל|kettlebell', 'קטלבל'],
  ['trx|רצועות', 'trx'],
  [
    'מוט(?!\\p{L}| מתח)|barbell',
    'מוט(?! מתח| נמוך)|בנצ?ץ? פרס|פנדליי|זרצר|ראק פול|דדליפט קלאסי|סומו דד|טי באר|לנדמיין|jm',
  ],
  ['מכונ|מכשיר|machine', 'מכונ|מכשיר|סמית|האק|פק דק|לג פרס|כיסא כומר|בחגורה|מזחלת|ghd'],
  ['כבל|פולי|cable', 'כבל|פולי|קרוס ?אובר|פול ?אובר'],
]

const asking = (asked: string) => `(?<!\\p{L})[ובה]?(?:${asked})`
const ANY = EQUIPMENT.map(([asked]) => `${asking(asked)}\\p{L}*`).join('|')

const IN_GYM = /חדר ה?כושר|(?<!\p{L})ב?מכון|gym/iu
const AT_HOME = /(?<!\p{L})(?:בבית(?! (?:ה?ספר|ה?חולים|קפה|אבות|משפט))|ביתי(?:ים|ת)?|at home)(?!\p{L})/iu
/** "יש לה ילדים בבית" says nothing about where she trains. */
const TRAINS = new RegExp(`אימונ|אימון|מתאמנ|מתאמן|להתאמן|train|workout|^\\S+$|${ANY}`, 'iu')
/** "משקולות יד וגומיות בלבד", "רק עם גומיות" */
const NOTHING_ELSE = new RegExp(`(?:${ANY})(?: יד)? בלבד|רק (?:עם )?(?:${ANY})|only (?:${ANY})`, 'iu')

interface Equipment {
  /** There is no other equipment, as at home. */
  isAll: boolean
  /** Tells by an exercise's name whether it is done with the equipment. */
  fits(name: string): boolean
}

/** Returns null if the request says nothing about equipment. */
export function equipmentIn(request: string): Equipment | null {
  const wishes = wishesIn(request)
  const has = EQUIPMENT.map(([asked]) => new RegExp(asking(asked), 'iu').test(wishes))
  const isAtHome = clausesIn(wishes).some((clause) => AT_HOME.test(clause) && TRAINS.test(clause))
  const isAll = !IN_GYM.test(wishes) && (isAtHome || NOTHING_ELSE.test(wishes))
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
