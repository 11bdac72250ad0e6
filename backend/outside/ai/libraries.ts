/** Stands in for the AI that fills the owner's libraries: returns the exercises or foods that the owner asks for. */
import { readFileSync } from 'node:fs'
import { commonFoods, NUTRITION_DB } from '../../../domain/nutrition/common-foods.ts'
import { categoryOf, foodsFrom } from '../../../domain/nutrition/food-catalogue.ts'
import { findFood } from '../../../domain/nutrition/food-names.ts'
import { EQUIPMENT, exercisesFrom, MUSCLE_GROUPS } from '../../../domain/training/exercise-catalogue.ts'
import { baseLibrary } from '../../../domain/training/exercise-library.ts'
import { findLibraryMatch } from '../../../domain/training/exercise-match.ts'
import { exerciseRow } from '../../../domain/training/exercise-rows.ts'
import { foodsIn, UNKNOWN } from './foods.ts'
import type { Kind } from './request.ts'

/** Splits the request. "10 תרגילי גב, חתירה בכבל" asks for ten of a kind, and for one by name. */
const piecesOf = (text: string) =>
  (/בקשה: "(.*?)"\n/s.exec(text)?.[1] ?? '')
    .split(/[,;\n]/)
    .map((piece) => piece.trim())
    .filter(Boolean)
    .map((piece) => ({ piece, isKind: /תרגיל|סוגי/.test(piece), count: Number.parseInt(piece, 10) || 4 }))

export const libraryExercises: Kind = {
  of: 'exercises',
  begins: 'החזר אך ורק מערך JSON של תרגילים',
  answer({ text }) {
    const file = new URL('../../../public/data/strength_exercises.json', import.meta.url)
    const records = JSON.parse(readFileSync(file, 'utf8'))
    // Rows are the catalogue's form of the records. The match below searches a library built from
    // the same records, so the two are joined by name.
    const rows = exercisesFrom(records.map(exerciseRow))
    return piecesOf(text).flatMap(({ piece, isKind, count }) => {
      const alike = findLibraryMatch(piece, baseLibrary(records, []))
      // A piece that names one exercise takes the data of its closest match, or of the first row
      // if nothing matches. The name comes after the spread, so the answer keeps the wording of
      // the request.
      if (!isKind) return { ...(rows.find(({ name }) => name === alike?.name) ?? rows[0]), name: piece }
      // Passes a row if the piece names its value, or names none of the list. A piece that
      // mentions a muscle group but no equipment therefore filters by muscle alone.
      const fits = (value: string, all: readonly string[]) =>
        piece.includes(value) || !all.some((other) => piece.includes(other))
      return rows
        .filter((row) => fits(row.muscle_group, MUSCLE_GROUPS) && fits(row.equipment, EQUIPMENT))
        .slice(0, count)
    })
  },
}

export const libraryFoods: Kind = {
  of: 'foods',
  begins: 'החזר אך ורק מערך JSON של מאכלים',
  answer({ text }) {
    const known = foodsIn(NUTRITION_DB)
    const names = piecesOf(text).flatMap(({ piece, isKind, count }) => {
      const words = piece.split(' ')
      // One shared word is enough: the first shelf whose title contains any word of the piece is
      // taken. A kind without a shelf goes on as if it were a food's name.
      const shelf = isKind && commonFoods.find(({ title }) => words.some((word) => title.includes(word)))
      return shelf ? shelf.foods.slice(0, count).map(({ name }) => name) : piece
    })
    // Foods that can't be found get the values of UNKNOWN, such as 150 calories, under the
    // requested name.
    const foods = names.map((name) => ({ ...(findFood(name, known) ?? UNKNOWN), name }))
    return foodsFrom(foods.map((food) => ({ ...food, category: categoryOf(food) })))
  },
}
