/** Writes a trainee's plan, their menu and the exercises that suit them as short lines, for the AI's prompt. */
import type { Tables } from '../../backend/client/client.ts'
import { DAY_KINDS, type DayKind, type MealItem, stripNonMeals } from '../../domain/nutrition/menu.ts'
import { isFilmed } from '../../domain/training/exercise-library.ts'
import { dayTitle, openDays, readPlan } from '../../domain/training/plan.ts'
import { setsInShort } from '../../domain/training/sets-notation.ts'

type Exercise = Pick<Tables['exercises']['row'], 'name' | 'muscle_group' | 'sub_muscle_group' | 'video_url'>

/** Older plans and menus can be plain text. */
const linesOf = (text: string): string[] => text.split('\n').filter((line) => line.trim())

export function planLines(stored: unknown): string[] {
  if (typeof stored === 'string') return linesOf(stored)
  return openDays(readPlan(stored).active).flatMap((day) => [
    `${dayTitle(day)}${day.muscles.length ? ` (${day.muscles.join(', ')})` : ''}:`,
    ...day.exercises.map(({ name, sets, technique, linked_next }) =>
      [`- ${name}: ${setsInShort(sets)}`, technique, linked_next && 'סופר-סט עם התרגיל הבא']
        .filter(Boolean)
        .join(', '),
    ),
  ])
}

/** Each option of a meal has its own line. */
export function menuLines(stored: unknown): string[] {
  if (typeof stored === 'string') return linesOf(stored)
  return stripNonMeals(stored).plan.flatMap(({ meal, day_type, items, variants = [] }) => {
    const day = Object.hasOwn(DAY_KINDS, day_type ?? '') ? ` (${DAY_KINDS[day_type as DayKind]})` : ''
    return [{ label: '', items }, ...variants].map(
      (option) =>
        `${[meal + day, option.label].filter(Boolean).join(', ')}: ${option.items.map(foodOf).join(', ')}`,
    )
  })
}

const foodOf = ({ food, quantity, alternatives = [] }: MealItem): string =>
  [food, quantity, alternatives.length && `(או ${alternatives.map(({ name }) => name).join(' / ')})`]
    .filter(Boolean)
    .join(' ')

/** How people call each muscle group in a question. */
const CALLED: Readonly<Record<string, string>> = {
  חזה: 'חזה',
  גב: 'גב|טרפז|טרפזים',
  כתפיים: 'כתף|כתפיים',
  'יד קדמית': 'יד קדמית|ידיים|בייספס',
  'יד אחורית': 'יד אחורית|ידיים|טרייספס',
  אמות: 'אמה|אמות|ידיים',
  '4 ראשי': 'ראשי|קוואדס|ירך|ירכיים|רגל|רגליים',
  המסטרינג: 'המסטרינג|ירך|ירכיים|רגל|רגליים',
  ישבן: 'ישבן|עכוז',
  עגל: 'עגל|תאומים|שוק|שוקיים|רגל|רגליים',
  ליבה: 'ליבה|בטן|פלאנק',
}

/** The owner can add groups of any name to the library. */
const isAsked = (group: string, question: string): boolean =>
  Object.hasOwn(CALLED, group)
    ? new RegExp(`(?<![א-ת])[ובהלמכש]{0,2}(?:${CALLED[group]})(?![א-ת])`).test(question)
    : question.includes(group)

/** Returns what a question can call an exercise: each part of its name. They are few, however long the question is. */
const partsOf = (name: string): string[] =>
  (name.match(/[א-ת]{4,}/g) ?? []).flatMap((word) =>
    Array.from({ length: word.length - 3 }, (_, start) =>
      Array.from({ length: word.length - start - 3 }, (_, more) => word.slice(start, start + 4 + more)),
    ).flat(),
  )

/**
 * Returns the exercises for the muscles in the plan or the question, and those that the question names. All of them if
 * there are none.
 */
export function exerciseLines(all: readonly Exercise[], plan: unknown, question: string): string[] {
  const days = typeof plan === 'string' ? [] : openDays(readPlan(plan).active)
  const planned = new Set(days.flatMap(({ exercises }) => exercises.map(({ name }) => name)))
  const groups = new Set(all.map(({ muscle_group }) => muscle_group ?? ''))
  const muscles = new Set([
    ...days.flatMap((day) => day.muscles),
    ...all.flatMap(({ name, muscle_group }) => (planned.has(name) && muscle_group ? [muscle_group] : [])),
    ...[...groups].filter((group) => group && isAsked(group, question)),
  ])
  const words = new Set(question.match(/[א-ת]{4,}/g))
  const suited = all.filter(
    ({ name, muscle_group }) =>
      muscles.has(muscle_group ?? '') || partsOf(name).some((part) => words.has(part)),
  )
  return (muscles.size ? suited : all).map(({ name, muscle_group, sub_muscle_group, video_url }) => {
    const muscle = [muscle_group, sub_muscle_group].filter(Boolean).join('/')
    // The AI sends these links to trainees. The address of a drawn clip is no link outside the app's pages.
    return `${name} [${muscle}]${isFilmed(video_url ?? '') ? ` 🎥 ${video_url}` : ''}`
  })
}
