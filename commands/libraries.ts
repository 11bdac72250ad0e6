/**
 * Fills the food and exercise libraries of a new installation from the files that ship with the site. Each is filled
 * only once, and only if it is empty. After that it belongs to the platform owner, and stays empty if they empty it.
 */
import { readFile } from 'node:fs/promises'
import type { Sql } from 'postgres'
import { categoryOf } from '../domain/nutrition/food-category.ts'
import { withoutState } from '../domain/nutrition/food-names.ts'
import { fileFoods } from '../domain/nutrition/foods.ts'
import type { ExerciseFileRecord } from '../domain/training/exercise-library.ts'
import { exerciseRow } from '../domain/training/exercise-rows.ts'
import { addRows } from '../example/rows.ts'

export async function fillLibraries(sql: Sql) {
  await fillOnce(sql, 'food_items', foodItems)
  await correctFoods(sql)
  await fillOnce(sql, 'exercises', exercises)
}

async function fillOnce(sql: Sql, table: string, rows: () => Promise<object[]>) {
  await sql.begin(async (sql) => {
    const [mark] = await sql`select private.first_time(${`${table} is filled from its file`}) as is_first`
    if (!mark!.is_first) return
    const [row] = await sql`select exists (select from ${sql(table)}) as used`
    if (!row!.used) await addRows(sql, table, await rows())
  })
}

/** Wrong calories in an earlier version of the file, by food. `LACKED` are the foods that were missing from it. */
const ENERGY_WAS: Readonly<Record<string, number>> = {
  'סינטה לפני בישול': 166,
  'קובה למרק עם בשר': 197,
  'ממרח שמן זית': 249,
  'נבטי עדשים': 106,
  'אפונה יבשה': 352,
  'שמיר מיובש': 253,
}
const LACKED = ['תפוח', 'תה', 'שייק חלבון במים', 'שייק חלבון בחלב']

/** Corrects mistakes that came from an earlier version of the file, except in foods that the owner has changed. */
async function correctFoods(sql: Sql) {
  await sql.begin(async (sql) => {
    const [mark] = await sql`select private.first_time('food_items tells raw from cooked') as is_first`
    if (!mark!.is_first) return
    const foods = (await foodItems()).map((food) => ({
      ...food,
      was: withoutState(food.name), // the earlier file didn't say which foods are weighed raw
      energy_was: ENERGY_WAS[food.name] ?? food.calories,
      is_new: LACKED.includes(food.name),
    }))
    const file = sql`json_to_recordset(${JSON.stringify(foods)}::text::json) as file (name text, category text,
      calories numeric, protein numeric, carbs numeric, fat numeric, was text, energy_was numeric, is_new boolean)`
    const changed = await sql`
      update food_items set name = file.name, calories = file.calories from ${file}
      where food_items.name = file.was and food_items.calories = file.energy_was
        and (food_items.protein, food_items.carbs, food_items.fat) = (file.protein, file.carbs, file.fat)`
    if (!changed.count) return // the owner has replaced the library
    await sql`
      insert into food_items (name, category, calories, protein, carbs, fat)
      select name, category, calories, protein, carbs, fat from ${file}
      where is_new and name not in (select name from food_items)`
  })
}

const packaged = async (file: string) =>
  JSON.parse(await readFile(new URL(`../public/data/${file}`, import.meta.url), 'utf8'))

async function foodItems() {
  return fileFoods(await packaged('food_all.json')).map((food) => {
    const { name, calories, protein, carbs, fat } = food
    return { name, category: categoryOf(food), calories, protein, carbs, fat }
  })
}

async function exercises() {
  const records: ExerciseFileRecord[] = await packaged('strength_exercises.json')
  return records.map(exerciseRow)
}
