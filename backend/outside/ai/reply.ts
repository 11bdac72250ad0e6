/**
 * Stands in for the AI that answers trainees while their coach is away. Questions about food are answered from the
 * trainee's menu, and from what they have eaten today.
 */
import type { Kind } from './request.ts'

const MENU = /^תפריט:\n((?:\| .*\n)+)/m
/**
 * Captures four numbers in this order: calories and protein eaten, then the targets for calories
 * and protein.
 */
const EATEN = /סה״כ היום: (\d+) קק״ל · חלבון (\d+)ג׳.* \| יעד יומי: (\d+) קק״ל, חלבון (\d+)ג׳/
const MEAL = /^\| ([^:]+): (.+)$/gm
const EATEN_FOOD = /^\| (.+) \(\d+ג׳\//gm

export const reply: Kind = {
  of: 'reply',
  begins: 'אתה עוזר ה-AI של',
  answer: ({ system, text }) =>
    /אוכל|אכל|אכול|ארוח|רעב|קלורי|חלבון|תפריט/.test(text)
      ? aboutFood(system, text)
      : 'קיבלתי! את הפרטים נסגור יחד כשאתפנה 💪',
}

function aboutFood(system: string, text: string): string {
  const [, calories, protein, mostCalories, mostProtein] = (EATEN.exec(system) ?? []).map(Number)
  // With 1500 of 2000 calories and 160 of 150 g protein this gives [500, 0]. It is null without a
  // totals line or with a calorie target of 0, and then the answer leaves out what remains.
  const left = mostCalories ? [mostCalories - calories!, Math.max(0, mostProtein! - protein!)] : null
  // Also covers a day already over its target, where the difference is negative.
  if (left && left[0]! <= 50) return 'היעד של היום כבר סגור 👏 אם עוד רעבים, ירקות חתוכים או תה וזהו.'
  const meals = [...(MENU.exec(system)?.[1] ?? '').matchAll(MEAL)].map(([, name, foods]) => ({
    name: name!,
    foods: foods!,
  }))
  const eaten = [...system.matchAll(EATEN_FOOD)].map(([, food]) => food!)
  const wanted = ['בוקר', 'ביניים', 'צהריים', 'ערב', 'לילה'].find((time) => text.includes(time))
  // Prefers the meal at the time the trainee mentions, then the first with none of its foods eaten
  // today, then the last. Stays undefined only without a menu, which leads to the general advice
  // below.
  const meal =
    meals.find(({ name }) => wanted && name.includes(wanted)) ??
    meals.find(({ foods }) => !eaten.some((food) => foods.includes(food))) ??
    meals.at(-1)
  const rest = left ? `נשארו לך להיום ${left[0]} קק״ל ו-${left[1]}ג׳ חלבון. ` : ''
  if (!meal) return `${rest}לך על חלבון רזה עם ירקות ופחמימה אחת, בגודל של כף יד כל אחד.`
  return `${rest}מהתפריט שלך, ${meal.name}: ${meal.foods} 💪`
}
