/** Replaces the government's food table in trial copies: returns the foods that ship with the site, in its format. */
import { readFileSync } from 'node:fs'

export function nationalFoods(url: string) {
  const query = new URL(url).searchParams
  const file = new URL('../../public/data/food_all.json', import.meta.url)
  const foods: Record<string, string | null>[] = JSON.parse(readFileSync(file, 'utf8'))
  const first = Number(query.get('offset'))
  const records = foods.slice(first, first + Number(query.get('limit'))).map((food) => ({
    shmmitzrach: food.description,
    english_name: food.english_description,
    food_energy: food.energy_value,
    protein: food.protein,
    carbohydrates: food.carbohydrates,
    total_fat: food.fat,
    total_dietary_fiber: food.fiber,
    sodium: food.sodium,
  }))
  return { success: true, result: { total: foods.length, records } }
}
