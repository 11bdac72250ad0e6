/**
 * Fills the food and exercise libraries of a new installation from the files that ship with the site. Each is filled
 * only once, and only if it is empty. After that it belongs to the platform owner, and stays empty if they empty it.
 */
import { readFile } from 'node:fs/promises'
import type { Sql } from 'postgres'
import { categoryOf } from '../domain/nutrition/food-catalogue.ts'
import { fileFoods } from '../domain/nutrition/foods.ts'
import type { ExerciseFileRecord } from '../domain/training/exercise-library.ts'
import { exerciseRow } from '../domain/training/exercise-rows.ts'
import { addRows } from '../example/rows.ts'

export async function fillLibraries(sql: Sql) {
  await fillOnce(sql, 'food_items', foodItems)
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
