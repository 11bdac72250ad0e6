/** Converts records of the national nutrition table, with values per 100 grams, to the system's format. */

export const FIELDS = [
  'shmmitzrach',
  'english_name',
  'food_energy',
  'protein',
  'carbohydrates',
  'total_fat',
  'total_dietary_fiber',
  'sodium',
] as const

export type NationalRecord = Partial<Record<(typeof FIELDS)[number], unknown>>

/** Returns null for a record without a name or calories. */
export function nationalFood(record: NationalRecord) {
  const name = textIn(record.shmmitzrach)
  const energy = numberIn(record.food_energy)
  if (!name || energy === null) return null
  return {
    name,
    name_en: textIn(record.english_name) || null,
    kcal: Math.round(energy),
    protein: tenths(record.protein),
    carbs: tenths(record.carbohydrates),
    fat: tenths(record.total_fat),
    fiber: tenths(record.total_dietary_fiber),
    sodium: Math.round(numberIn(record.sodium) ?? 0),
  }
}

const textIn = (value: unknown): string => String(value ?? '').trim()

/** Reads a number that may be stored as text. */
function numberIn(value: unknown): number | null {
  const number = Number.parseFloat(textIn(value))
  return Number.isFinite(number) ? number : null
}

const tenths = (value: unknown): number => Math.round((numberIn(value) ?? 0) * 10) / 10
