/**
 * The exercise library of a page. Merges the exercise file, the platform's additions and the coach's own exercises into
 * one list. Keep its order, because the first match wins everywhere. Never change a merged list in place, because
 * matches of its names are cached.
 */

export interface LibraryExercise {
  /** The id in the file. The owner's rows start at 2,000,000, the coach's at 3,000,000. */
  id: number
  name: string
  muscle_group: string
  sub_muscle_group: string
  video: string
  thumb: string
  cues: string
  /** Set for the coach's own exercises. */
  isOwn?: true
  /** The exercise of the same name that the coach's own exercise replaced. */
  replaced?: LibraryExercise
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

/** Ids of the exercises that the platform has added start here. */
const OWNER_IDS = 2_000_000
/** Ids of the coaches' own exercises start here. */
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
  isOwn: true,
  ...(replaced && { replaced }),
})

/**
 * Tells whether the address leads to a film or photo of a person. The platform's own exercises have only drawings, in
 * these two folders. They are shown, but coaches can still add a film, which then replaces the drawing.
 */
export const isFilmed = (address: string | undefined): boolean =>
  !!address && !/^\/?(videos|thumbs)\/\d+\.\w+$/.test(address)

/** Returns the key by which names are compared. It ignores letter case, outer spaces and the kind of quote marks. */
export const nameKey = (name: string | null | undefined): string =>
  plainMarks((name ?? '').trim()).toLowerCase()

/** Replaces typographic quote marks with plain ones, because "לאנג׳" is written in several ways. Keeps the length. */
export const plainMarks = (name: string): string => name.replace(/[׳’‘´`]/g, "'").replace(/[״”“]/g, '"')

/** Merges the file and the platform's additions. Leaves out records without a name: they would match every exercise. */
export const baseLibrary = (
  file: readonly ExerciseFileRecord[],
  ownerRows: readonly CustomExerciseRow[],
): LibraryExercise[] =>
  [...file.map(fromFile), ...ownerRows.map(fromOwner)].filter((exercise) => nameKey(exercise.name))

/**
 * Adds the coach's rows to the base list. Each replaces the exercise of the same name, or is added at the end. Always
 * pass the original base list, never a merged one, so that merging again gives the same library.
 */
export function mergeCoachExercises(
  base: readonly LibraryExercise[],
  rows: readonly CoachExerciseRow[],
): LibraryExercise[] {
  const library = [...base]
  const indexes = new Map<string, number>()
  base.forEach((exercise, i) => {
    const key = nameKey(exercise.name)
    if (!indexes.has(key)) indexes.set(key, i)
  })
  for (const row of rows) {
    const key = nameKey(row.name)
    if (!key) continue
    const index = indexes.get(key) ?? library.length
    library[index] = fromCoach(row, library[index])
    indexes.set(key, index)
  }
  return library
}
