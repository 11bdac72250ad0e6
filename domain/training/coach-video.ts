/** Storage paths of exercise videos that coaches upload. */

interface CoachVideo {
  /** Path in the public bucket `coach-assets`. Doesn't contain the Hebrew name, because storage accepts only ASCII. */
  path: string
  /** The exercise's name in the coach's library. */
  name: string
}

/** Returns null for an exercise without a name, because its video would match every exercise. */
export function coachVideo(
  fileName: string,
  exerciseName: string,
  now = Date.now(),
  random = Math.random(),
): CoachVideo | null {
  const name = exerciseName.trim()
  if (!name) return null
  return { name, path: videoPath('coach-exercises', fileName, now, random) }
}

/** Returns a new path for a video in the public bucket. Keeps only the extension of the file's name, if valid. */
export function videoPath(
  folder: string,
  fileName: string,
  now = Date.now(),
  random = Math.random(),
): string {
  const ending = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase()
  const mark = random.toString(36).slice(2, 7)
  return `${folder}/${now}_${mark}.${/^[a-z0-9]+$/.test(ending) ? ending : 'mp4'}`
}
