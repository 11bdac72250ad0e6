/** Sends videos of single sets to the coach. The phone may have no other copy of them. */
import { counted } from '../../../../domain/numbers.ts'
import { fileStamp, storageWho } from '../../../../domain/storage-folder.ts'
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { newRequestKey } from '../../../rows/once.ts'
import { update } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { coachOrOwner } from '../../coach.ts'
import { app } from '../../state.ts'
import { writeToCoach } from '../../talk/chat/write.ts'
import { live, type SetVideo } from './live.ts'
import { whoTrains } from './who-trains.ts'

const LARGEST = 50 * 1024 * 1024

export function attachSetVideo(exerciseIndex: number, file: File): void {
  const { workout } = live
  if (!workout) return
  if (file.size > LARGEST) {
    say('הסרטון גדול מדי (מקס׳ 50MB) — צלם קצר יותר', 'err')
    return
  }
  const exercise = workout.session.exercises[exerciseIndex]?.name || `תרגיל ${exerciseIndex + 1}`
  update(workout, { videos: new Map(workout.videos).set(exerciseIndex, { file, exercise }) })
  say(`הסרטון יישלח ${coachOrOwner().to} בסיום האימון ✓`)
}

interface Video extends SetVideo {
  /** The exercise's index in the workout. */
  exerciseIndex: number
  dayName: string
  /** The key of its chat message, so that a retry after a lost answer doesn't send it twice. */
  entry?: string
}

/** Uploads the videos one after another, and offers to retry those that failed. Without a coach, none are sent. */
export async function uploadSetVideos(videos: readonly Video[]): Promise<void> {
  const coach = videos.length ? await whoTrains() : null
  if (coach && !coach.coach_email) return
  const failed: Video[] = []
  let why = ''
  for (const video of videos) {
    const error = coach?.coach_email ? await send(video, coach.coach_email) : NO_LINE
    if (error === null) continue
    failed.push(video)
    why = error
  }
  const sent = videos.length - failed.length
  if (sent) say(`${counted(sent, 'הסרטון נשלח', 'סרטוני תיעוד נשלחו')} ${coachOrOwner().to} ✓`)
  if (failed.length)
    toast(`העלאת הסרטון נכשלה: ${why}`, 'err', {
      action: { label: 'נסה שוב', run: () => void uploadSetVideos(failed) },
      seconds: TEN_MINUTES,
    })
}

const TEN_MINUTES = 600
const NO_LINE = 'אין חיבור לשרת'

const say = (text: string, kind?: 'err') => toast(text, kind, { seconds: 4 })

/** Returns null when the coach has received the video, or the reason why not. */
async function send(video: Video, coach_email: string): Promise<string | null> {
  const { file, exerciseIndex, exercise, dayName } = video
  video.entry ??= newRequestKey()
  const ending = (file.name.split('.').pop() ?? '').slice(0, 5) || 'mp4'
  const folder = `set-videos/${storageWho(app.currentEmail)}`
  const path = `${folder}/${fileStamp()}_${exerciseIndex}.${ending.replace(/\W/g, '') || 'mp4'}`
  const bucket = sb.storage('client-files')
  const uploaded = await bucket.upload(path, file)
  if (uploaded.error) return uploaded.error.message

  const message = writeToCoach(coach_email, {
    content: `🎥 תיעוד סט לבדיקה — ${exercise} (${dayName || 'אימון'})`,
    file_url: bucket.publicLink(path),
    file_name: `${safeName(exercise)}.${ending}`,
    entry: video.entry,
    is_automatic: true,
  })
  return refusal(await message.returning('id'), 'ההודעה לא נשמרה')
}

const safeName = (name: string): string => name.replace(/[^\w\u0590-\u05FF-]/g, '-').slice(0, 40)
