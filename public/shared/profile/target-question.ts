import { number } from '../../../domain/numbers.ts'
import { isUnusualTarget } from '../../../domain/nutrition/targets.ts'
import { ask } from '../../ui/ask.ts'

interface Target {
  /** In kcal a day. */
  calories: number | null | undefined
  /** The target until now. */
  last: number | null
  /** The trainee's name, if another trainee's card may be open by now. */
  name?: string
}

/**
 * Returns whether to store a calorie target, and asks if nobody would eat that. While the page is in the background,
 * nobody can answer, and the old target stays.
 */
export async function mayStoreTarget({ calories = null, last, name }: Target): Promise<boolean> {
  if (!isUnusualTarget(calories, last)) return true
  const before = last ? `היעד עד עכשיו: ${number(last)} קל׳ ליום.` : 'זה לא נראה כמו אוכל של יום שלם.'
  return (
    !document.hidden &&
    ask(`${name ? `${name}: ` : ''}לשמור יעד של ${number(calories!)} קל׳ ליום?\n${before}`, {
      yes: 'שמור יעד',
      no: 'אל תשנה',
      danger: true,
      unexpected: true, // it may follow from leaving the field, by a press on something else
    })
  )
}
