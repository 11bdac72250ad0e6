/** Films of exercises: where they are stored, and under which name a coach's own is found again. */

interface CoachVideo {
  /** Path in the public bucket `coach-assets`. Names are Hebrew and storage takes ASCII only. */
  path: string
  /** The exercise's name as kept in the coach's library. */
  name: string
}

/** Null for an exercise without a name: its film would answer for every exercise. */
export function coachVideo(
  fileName: string,
  exerciseName: string,
  now = Date.now(),
  random = Math.random(),
): CoachVideo | null {
  const name = exerciseName.trim()
  if (!name) return null
  return { name, path: filmPath('coach-exercises', fileName, now, random) }
}

/** A new path for a film in the public bucket: nothing of its name but the ending, if that is one. */
export function filmPath(folder: string, fileName: string, now = Date.now(), random = Math.random()): string {
  const ending = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase()
  const mark = random.toString(36).slice(2, 7)
  return `${folder}/${now}_${mark}.${/^[a-z0-9]+$/.test(ending) ? ending : 'mp4'}`
}
