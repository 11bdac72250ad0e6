/** Stands in for the AI that describes a photo of a meal. It can't see the photo, so it describes a usual plate. */
import { type Portion, sumOf } from './foods.ts'
import type { Kind } from './request.ts'

/**
 * Values are for 100 g, in the order calories, protein, carbohydrates, fat, in which the answer
 * unpacks their sums.
 */
const plate: readonly Portion[] = [
  { food: { name: 'חזה עוף', values: [165, 31, 0, 3.6], measures: [] }, grams: 150 },
  { food: { name: 'אורז מבושל', values: [130, 2.7, 28, 0.3], measures: [] }, grams: 200 },
  { food: { name: 'סלט ירקות', values: [20, 1, 3.5, 0.2], measures: [] }, grams: 150 },
  { food: { name: 'שמן זית', values: [884, 0, 0, 100], measures: [] }, grams: 10 },
]

export const foodPhoto: Kind = {
  of: 'food-photo',
  begins: 'אתה דיאטן ספורט. נתח את תמונת הארוחה',
  answer({ system }) {
    const [calories, protein, carbs, fat] = sumOf(plate).map(Math.round)
    // The plate's 626 kcal are nearest to 650, so the answer says 600-700.
    const around = Math.round(calories! / 50) * 50
    // With 900 kcal and 80 g of protein left, 274 kcal and 27 g remain after the plate. If the
    // system prompt lacks this bracket, both count as 0 and the answer ends with the advice to eat
    // half.
    const [, left, missing] = /\((-?\d+) קק"ל, (-?\d+)g חלבון\)/.exec(system)?.map(Number) ?? []
    const after = (left ?? 0) - calories!
    return [
      `🍽️ מה זיהיתי: ${plate.map(({ food, grams }) => `${food.name} (${grams} גרם)`).join(', ')}`,
      `🔥 סה"כ משוער: ${around - 50}-${around + 50} קק"ל | חלבון ~${protein}g | פחמימה ~${carbs}g | שומן ~${fat}g`,
      after > 0
        ? `💡 אחרי הארוחה הזו יישארו לך כ-${after} קק"ל ו-${Math.max(0, (missing ?? 0) - protein!)}g חלבון להיום.`
        : `💡 נשארו לך ${Math.max(0, left ?? 0)} קק"ל להיום — חצי מנה תתאים יותר.`,
    ].join('\n')
  },
}
