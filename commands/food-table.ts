/** `npm run food-table`: writes the table of common foods to `public/data/`, as a document and as plain text. */
import { writeFileSync } from 'node:fs'
import { commonFoods, NUTRITION_DB } from '../domain/nutrition/common-foods.ts'
import { foodDocument } from './food-document.ts'

const folder = new URL('../public/data/', import.meta.url)
const lines = NUTRITION_DB.split('\n').length

writeFileSync(new URL('nutridb.html', folder), foodDocument(new Date()))
console.log(`HTML written. Total items: ${lines} | categories: ${commonFoods.length}`)

writeFileSync(new URL('nutrition-db.txt', folder), NUTRITION_DB)
console.log(`Compact DB written: ${lines} lines, ${Math.round(Buffer.byteLength(NUTRITION_DB) / 1024)} KB`)
