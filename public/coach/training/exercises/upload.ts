/** Uploads the coach's own video for an exercise that has none, into the coach's library. */
import { coachVideo } from '../../../../domain/training/coach-video.ts'
import type { Exercise } from '../../../../domain/training/plan.ts'
import { sb } from '../../../backend.ts'
import { loadOwnVideos } from '../../../shared/libraries/exercises.ts'
import { chooseFiles } from '../../../ui/choose-file.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { me } from '../../state.ts'

/** Lets the coach choose a video, and stores it under the muscle group. Returns true if it is in the library. */
export async function pickExerciseVideo({ name }: Exercise, muscle: string): Promise<boolean> {
  if (!requireEdit()) return false
  if (!name.trim()) {
    toast('הזן שם תרגיל קודם', 'err')
    return false
  }
  const [file] = await chooseFiles({ accept: 'video/*' })
  if (!file) return false
  toast('מעלה סרטון...', 'info', { seconds: 600 })
  return uploadExerciseVideo(file, name, muscle)
}

async function uploadExerciseVideo(file: File, exerciseName: string, muscle: string): Promise<boolean> {
  const video = coachVideo(file.name, exerciseName)
  if (!video) return false
  const { name, path } = video
  const bucket = sb.storage('coach-assets')
  const stored = await bucket.upload(path, file, { contentType: file.type || 'video/mp4', overwrite: true })
  if (stored.error) {
    toast(`שגיאה בהעלאה: ${stored.error.message}`, 'err', { seconds: 6 })
    return false
  }
  const video_url = bucket.publicLink(path)
  const row = { coach_email: me.email, name, video_url, ...(muscle && { muscle_group: muscle }) }
  const { error } = await sb.from('coach_exercises').upsert(row, ['coach_email', 'name'])
  if (error) {
    toast(`שגיאה בשמירה: ${error.message}`, 'err', { seconds: 6 })
    return false
  }
  await loadOwnVideos(me)
  toast(`הסרטון נשמר תחת "${name}" במאגר שלך ✓`)
  return true
}
