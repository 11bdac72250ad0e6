/*
 * Checks the food table's own rules, then compares the files in `public/data` with what the table
 * and `foodDocument` give now. A change to either therefore fails here until `npm run food-table`
 * has written the files again.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { commonFoods, NUTRITION_DB } from '../domain/nutrition/common-foods.ts'
import { foodDocument } from './food-document.ts'

const written = (name: string) => readFileSync(new URL(`../public/data/${name}`, import.meta.url), 'utf8')
const lines = NUTRITION_DB.split('\n')
const foods = commonFoods.flatMap((category) => category.foods)

test('the table names each food once, and keeps the values of some staple foods', () => {
  expect(new Set(foods.map(({ name }) => name)).size).toBe(foods.length)
  expect([lines[0], lines.at(-1)]).toEqual([
    'חזה עוף צלוי (ללא עור)|165|31|0|3.6',
    'תבשיל שעועית לבנה|120|7|18|2',
  ])
  for (const line of [
    'אורז לבן מבושל|130|2.7|28|0.3',
    'שיבולת שועל (קוואקר) יבש|389|17|66|7',
    'שמן זית|884|0|0|100',
    'קולה זירו/דיאט|0.3|0|0|0',
  ])
    expect(lines).toContain(line)
})

test('every line has a name and four numbers that are consistent', () => {
  for (const line of lines) expect(line).toMatch(/^[^|]+\|\d+(\.\d)?(\|\d+(\.\d)?){3}$/)
  // Three values rounded to one decimal can exceed 100 by 3 × 0.05 = 0.15 together, hence the
  // small allowance.
  for (const { name, protein, carbs, fat } of foods)
    expect(Number(protein) + Number(carbs) + Number(fat), name).toBeLessThanOrEqual(100.2)
})

test('the generated files in public/data match the table', () => {
  expect(written('nutrition-db.txt')).toBe(NUTRITION_DB)
  // Cuts from the word before the date to the next tag, since the stored page carries an older
  // day.
  const undated = (html: string) => html.replaceAll(/הופק [^<]+/g, '')
  expect(undated(written('nutridb.html'))).toBe(undated(foodDocument(new Date())))
})
