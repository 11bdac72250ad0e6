/**
 * The exercise library of a page: the exercise file, the platform's additions and the coach's own films
 * in one list. Its order matters, since the first match wins everywhere; a merged list is never changed
 * in place, so what was once worked out about its names holds for good.
 */

export interface LibraryExercise {
  /** File ids as they are; owner rows from 2,000,000, coach rows from 3,000,000. */
  id: number
  name: string
  muscle_group: string
  sub_muscle_group: string
  video: string
  thumb: string
  cues: string
  /** Made from the coach's own row. */
  _mine?: true
  /** Which entry of its name the coach's own stands for now. */
  _replaced?: LibraryExercise
}

/** A record of `strength_exercises.json`. */
export interface ExerciseFileRecord {
  id: number
  name: string
  english: string
  muscle_groups: string[]
  muscle_details: { id: number; name: string; group: string }[]
  cues: string
  video: string
  thumb: string
}

export interface CustomExerciseRow {
  id: number
  name: string | null
  muscle_group?: string | null
  video_url?: string | null
  cues?: string | null
}

export interface CoachExerciseRow extends CustomExerciseRow {
  thumb_url?: string | null
}

const OWNER_IDS = 2_000_000
/** The ids of the films that coaches made themselves begin here. */
export const COACH_IDS = 3_000_000

export function fromFile(record: Partial<ExerciseFileRecord> & { id: number }): LibraryExercise {
  const muscle = record.muscle_details?.[0]
  return {
    id: record.id,
    name: record.name ?? '',
    muscle_group: muscle?.group || record.muscle_groups?.[0] || '',
    sub_muscle_group: muscle?.name || '',
    video: record.video || '',
    thumb: record.thumb || '',
    cues: record.cues || '',
  }
}

export const fromOwner = (row: CustomExerciseRow): LibraryExercise => ({
  id: OWNER_IDS + row.id,
  name: row.name ?? '',
  muscle_group: row.muscle_group || '',
  sub_muscle_group: '',
  video: row.video_url || '',
  thumb: '',
  cues: row.cues || '',
})

const fromCoach = (row: CoachExerciseRow, replaced?: LibraryExercise): LibraryExercise => ({
  ...fromOwner(row),
  id: COACH_IDS + row.id,
  thumb: row.thumb_url || '',
  cues: row.cues || replaced?.cues || '',
  _mine: true,
  ...(replaced && { _replaced: replaced }),
})

/** Two names are one exercise when they differ in letter case, outer blanks or the kind of their marks only. */
export const nameKey = (name: string | null | undefined): string =>
  plainMarks((name ?? '').trim()).toLowerCase()

/** The name with the marks of a keyboard, letter for letter: files, phones and the AI write "לאנג׳" each their way. */
export const plainMarks = (name: string): string => name.replace(/[׳’‘´`]/g, "'").replace(/[״”“]/g, '"')

/** File and platform entries, as loaded once. A record without a name would match every exercise. */
export const baseLibrary = (
  file: readonly ExerciseFileRecord[],
  ownerRows: readonly CustomExerciseRow[],
): LibraryExercise[] =>
  [...file.map(fromFile), ...ownerRows.map(fromOwner)].filter((entry) => nameKey(entry.name))

/**
 * The coach's rows laid over the base list: each takes the place of the entry of its name, or stands at the
 * end. Always merge onto the list as first loaded, so that merging again gives the same library.
 */
export function mergeCoachExercises(
  base: readonly LibraryExercise[],
  rows: readonly CoachExerciseRow[],
): LibraryExercise[] {
  const library = [...base]
  const places = new Map<string, number>()
  base.forEach((entry, i) => {
    const key = nameKey(entry.name)
    if (!places.has(key)) places.set(key, i)
  })
  for (const row of rows) {
    const key = nameKey(row.name)
    if (!key) continue
    const place = places.get(key) ?? library.length
    library[place] = fromCoach(row, library[place])
    places.set(key, place)
  }
  return library
}
