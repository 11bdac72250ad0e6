/** Keeps meat and dairy out of the same meal. Which foods are milk, meat or fish is known from `avoided-foods.ts`. */

import { heldIn } from './avoided-foods.ts'

export type KosherType = 'meat' | 'dairy' | null

/**
 * Words of foods that are dairy on kosher pages even if they hold no milk, such as soy milk and pancakes. They also match
 * inside words.
 */
const DAIRY =
  /חלב(?!ון)|מעדן חלבון|גבינה|גבינת|קוטג|יוגורט|לאבנה|שמנת|חמאה|פרמזן|מוצרלה|ויי|(?<!\p{L})(?:פנקייק|וופל בלגי|בלינצ)(?!.*(?:טבעוני|צמחי|פרווה))/u

/** Returns the type of a food. Fish counts as meat. A name with words of both types is dairy. */
export function foodKosherType(name: string | null | undefined): KosherType {
  if (!name) return null
  if (DAIRY.test(name) || (!name.startsWith('אבקת ') && heldIn(name, ['חלב']) === 'surely')) return 'dairy'
  return heldIn(name, ['בשר ודגים']) === 'surely' ? 'meat' : null
}

/** Returns a check whether a food of a type would clash with the items. Ignores the item that it replaces. */
export function kosherGuard(
  items: readonly { food: string }[],
  replaced?: string,
): (candidate: KosherType) => boolean {
  const others = new Set(
    items.filter(({ food }) => food !== replaced).map(({ food }) => foodKosherType(food)),
  )
  return (candidate) => candidate !== null && others.has(candidate === 'meat' ? 'dairy' : 'meat')
}
