/** Filters the exercise library by muscle group and muscle. Uses only the exercise file that ships with the site. */
import { type ExerciseFileRecord, fromFile, type LibraryExercise } from './exercise-library.ts'

/**
 * The file's groups and muscles, in the order of the page. Neck exercises are left out: they are found by searching.
 */
export const MUSCLE_HIERARCHY: Readonly<Record<string, readonly string[]>> = {
  חזה: ['חזה עליון', 'חזה מרכזי', 'חזה תחתון'],
  גב: ['רחב גבי', 'טרפזים', 'גב תחתון'],
  כתפיים: ['כתף קדמית', 'כתף צידית', 'כתף אחורית'],
  ידיים: ['יד קדמית', 'יד אחורית', 'אמות'],
  רגליים: ['ארבע ראשי', 'המסטרינג', 'ישבן', 'תאומים', 'מרחיקים', 'מקרבים'],
  בטן: ['שרירי הבטן'],
  'פול באדי': ['פול באדי'],
}

export interface ShownExercise extends LibraryExercise {
  english: string
  /** All muscles that the exercise trains, such as "ארבע ראשי, ישבן". */
  all_muscles: string
}

export function shownExercises(records: readonly ExerciseFileRecord[]): ShownExercise[] {
  const { compare } = new Intl.Collator('he')
  return records
    .map((record) => ({
      ...fromFile(record),
      english: (record.english ?? '').trim(),
      all_muscles: (record.muscle_groups ?? []).join(', '),
    }))
    .sort((one, other) => compare(one.name, other.name))
}

interface Filters {
  /** Null for all groups; likewise `muscle`. */
  group: string | null
  muscle: string | null
  search: string
}

/** Filters the exercises. A secondary muscle matches too, but only within the exercise's main group. */
export function filterExercises(
  exercises: readonly ShownExercise[],
  { group, muscle, search }: Filters,
): ShownExercise[] {
  const text = search.trim().toLowerCase()
  return exercises.filter(
    ({ name, english, all_muscles, muscle_group, sub_muscle_group }) =>
      (!group || muscle_group === group) &&
      (!muscle || sub_muscle_group === muscle || all_muscles.includes(muscle)) &&
      [name, english, all_muscles].some((words) => words.toLowerCase().includes(text)),
  )
}
