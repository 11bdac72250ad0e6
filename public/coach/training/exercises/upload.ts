/** The coach's own film for an exercise that has none. It is kept in his library under the exercise's name. */
import { coachVideo } from '../../../../domain/training/coach-video.ts'
import type { Exercise } from '../../../../domain/training/plan.ts'
import { sb } from '../../../backend.ts'
import { chooseFiles } from '../../../ui/choose-file.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { loadCoachExercises } from './library.ts'

/** Only these keys of an exercise change with its film. */
type Demo = Pick<Exercise, 'video_url' | 'demo_ex_id' | 'cues'>

/** What the editor of a plan lends to whoever gives one of its exercises a film. */
export interface FilmUse {
  /** Under which the coach's own film is filed. */
  muscle: string
  choose(demo: Demo): void
  /** The library has a new film of the exercise's name. */
  uploaded(): void
}

/** Lets him pick a file and stores it. Gives the film's address, or null when there is none. */
export async function pickExerciseVideo(
  { name }: Exercise,
  { muscle, uploaded }: FilmUse,
): Promise<string | null> {
  if (!requireEdit()) return null
  if (!name.trim()) {
    toast('הזן שם תרגיל קודם', 'err')
    return null
  }
  const [file] = await chooseFiles({ accept: 'video/*' })
  if (!file) return null
  toast('מעלה סרטון...', 'info', { seconds: 600 })
  const address = await uploadExerciseVideo(file, name, muscle)
  if (address) uploaded()
  return address
}

async function uploadExerciseVideo(file: File, exerciseName: string, muscle: string): Promise<string | null> {
  const video = coachVideo(file.name, exerciseName)
  if (!video) return null
  const { name, path } = video
  const bucket = sb.storage('coach-assets')
  const stored = await bucket.upload(path, file, { contentType: file.type || 'video/mp4', overwrite: true })
  if (stored.error) {
    toast(`שגיאה בהעלאה: ${stored.error.message}`, 'err', { seconds: 6 })
    return null
  }
  const video_url = bucket.publicLink(path)
  const { error } = await sb
    .from('coach_exercises')
    .upsert({ coach_email: panel.coachEmail, name, muscle_group: muscle || null, video_url }, [
      'coach_email',
      'name',
    ])
  if (error) {
    toast(`שגיאה בשמירה: ${error.message}`, 'err', { seconds: 6 })
    return null
  }
  await loadCoachExercises()
  toast(`הסרטון נשמר תחת "${name}" במאגר שלך ✓`)
  return video_url
}
