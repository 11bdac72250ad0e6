/** A coach's own film of an exercise: where it is stored and under which name it is found again. */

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
  const extension = fileName
    .slice(fileName.lastIndexOf('.') + 1)
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '')
  return { name, path: `coach-exercises/${now}_${random.toString(36).slice(2, 7)}.${extension || 'mp4'}` }
}
