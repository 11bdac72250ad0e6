/**
 * Stands in for the AI that fills the owner's libraries: returns the exercises or foods that the owner asks for, with
 * values that the request allows.
 */
import { commonFoods } from '../../../domain/nutrition/common-foods.ts'
import { categoryOf } from '../../../domain/nutrition/food-category.ts'
import { findFood } from '../../../domain/nutrition/food-names.ts'
import type { Food } from '../../../domain/nutrition/foods.ts'
import type { Kind } from './request.ts'

/** Splits the request. "10 תרגילי גב, חתירה בכבל" asks for ten of a kind, and for one by name. */
const piecesOf = (text: string): string[] =>
  (/בקשה: "([\s\S]*?)"\n/.exec(text)?.[1] ?? '')
    .split(/[,;\n]/)
    .map((piece) => piece.trim().replace(/^(הוסף|תוסיף|הוסיפו|גם|את)\s+/, ''))
    .filter(Boolean)

const allowed = (field: string, text: string): string[] =>
  (new RegExp(`^${field}: (.+)$`, 'm').exec(text)?.[1] ?? '').split(' | ')

const countIn = (piece: string, usual: number): number =>
  Math.min(30, Number(/(?:^|\s)(\d+)\s/.exec(piece)?.[1] ?? usual))

const MOVES: Readonly<Record<string, readonly string[]>> = {
  חזה: ['לחיצת חזה', 'פרפר', 'לחיצת חזה בשיפוע'],
  גב: ['חתירה', 'משיכה לחזה', 'פולאובר'],
  כתפיים: ['הרחקת כתפיים', 'לחיצת כתפיים', 'הרחקה אחורית'],
  'יד קדמית': ['כפיפת מרפקים', 'כפיפת פטיש', 'כפיפה מרוכזת'],
  'יד אחורית': ['פשיטת מרפקים', 'לחיצה צרה', 'פשיטה מעל הראש'],
  אמות: ['גלגול שורש כף היד', 'הליכת איכר', 'תלייה'],
  '4 ראשי': ['סקוואט', "לאנג'", 'עליות מדרגה'],
  המסטרינג: ['דדליפט רומני', 'כפיפת ברכיים', 'גוד מורנינג'],
  ישבן: ['היפ טראסט', 'גשר ישבן', 'בעיטה לאחור'],
  עגל: ['הרמת עקבים', 'הרמת עקבים בישיבה', 'הרמת עקבים על מדרגה'],
  ליבה: ['כפיפות בטן', 'סיבוב גו', 'פלאנק'],
}

/** The equipment, and how an exercise's name mentions it. */
const BY: readonly (readonly [sign: RegExp, word: string])[] = [
  [/כבל|פולי/, 'בכבל'],
  [/משקול/, 'עם משקולות'],
  [/TRX|רצוע|גומי/, 'עם רצועות'],
  [/סמי[טת]/, 'בסמיט'],
  [/קטלבל/, 'עם קטלבל'],
  [/מכונה/, 'במכונה'],
  [/מוט/, 'עם מוט'],
  [/משקל גוף/, 'במשקל גוף'],
]

export const libraryExercises: Kind = {
  of: 'exercises',
  begins: 'החזר אך ורק מערך JSON של תרגילים',
  answer({ text }) {
    const groups = allowed('muscle_group', text)
    const equipment = allowed('equipment', text)
    const [easy, usual] = allowed('difficulty', text)
    const exercise = (name: string, muscle_group: string) => {
      const sign = BY.find(([sign]) => sign.test(name))?.[0]
      const used = equipment.find((one) => sign?.test(one)) ?? 'משקל גוף'
      const difficulty = /כבל|מכונה/.test(used) ? easy : usual
      return { name, muscle_group, sub_muscle_group: '', equipment: used, difficulty }
    }
    const groupOf = (name: string) =>
      groups.find((group) => name.includes(group)) ??
      groups.find((group) => MOVES[group]?.some((move) => name.includes(move.split(' ')[0]!))) ??
      groups.at(-1)!
    return piecesOf(text).flatMap((piece) => {
      const wanted = groups.filter((group) => piece.includes(group))
      const rest = wanted.reduce((rest, group) => rest.replace(group, ''), piece)
      // More than the names of muscle groups: this is the name of one exercise.
      if (!/תרגיל|סוגי/.test(piece) && /[^\sו]/.test(rest)) return exercise(piece, groupOf(piece))
      const matching = BY.filter(([sign]) => sign.test(piece))
      const all = (matching.length ? matching : BY).flatMap(([, word]) =>
        (wanted.length ? wanted : groups).flatMap((group) =>
          MOVES[group]!.map((move) => exercise(`${move} ${word}`, group)),
        ),
      )
      return all.slice(0, countIn(piece, 4))
    })
  },
}

const shelves = commonFoods.map(({ title, foods }) => ({
  words: title.split(/[ ,]+/),
  foods: foods.map(
    ({ name, kcal, protein, carbs, fat }, id): Food => ({
      id,
      name,
      calories: Number(kcal),
      protein: Number(protein),
      carbs: Number(carbs),
      fat: Number(fat),
    }),
  ),
}))
const everyFood = shelves.flatMap(({ foods }) => foods)

/** Finds the foods for "5 סוגי גבינות". A title with the word itself comes before one with "ו" (and) in front of it. */
const shelfOf = (piece: string) => {
  if (/\s/.test(piece) && !/סוגי|מיני|מאכל|(^|\s)\d+\s/.test(piece)) return undefined
  const words = piece.split(/\s+/)
  const having = (before: string) =>
    shelves.find((shelf) => words.some((word) => shelf.words.includes(before + word)))
  return having('') ?? having('ו')
}

export const libraryFoods: Kind = {
  of: 'foods',
  begins: 'החזר אך ורק מערך JSON של מאכלים',
  answer({ text }) {
    const categories = allowed('category', text)
    const row = ({ name, calories, protein, carbs, fat }: Food, called = name) => {
      const shelf = categoryOf({ id: 0, name: called, calories, protein, carbs, fat })
      const category = categories.includes(shelf) ? shelf : categories.at(-1)
      return { name: called, calories, protein, carbs, fat, category }
    }
    const unknown = { id: 0, name: '', calories: 150, protein: 6, carbs: 20, fat: 5 }
    return piecesOf(text).flatMap((piece) => {
      const shelf = shelfOf(piece)
      if (shelf) return shelf.foods.slice(0, countIn(piece, 5)).map((food) => row(food))
      return row(findFood(piece, everyFood) ?? unknown, piece)
    })
  },
}
