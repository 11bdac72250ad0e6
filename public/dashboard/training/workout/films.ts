/** Films of single sets, for his coach to look at. The phone may have kept them nowhere else. */
import { fileStamp, storageWho } from '../../../../domain/storage-folder.ts'
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { newEntry } from '../../../rows/once.ts'
import { changed } from '../../../ui/draw.ts'
import { counted } from '../../../ui/numbers.ts'
import { toast } from '../../../ui/toast.ts'
import { whoAnswers } from '../../app/coaching/coach.ts'
import { app } from '../../state.ts'
import { writeToCoach } from '../../talk/chat/write.ts'
import { live } from './live.ts'
import { whoTrains } from './who-trains.ts'

const LARGEST = 50 * 1024 * 1024

export function attachSetVideo(place: number, film: File): void {
  const { workout } = live
  if (!workout) return
  if (film.size > LARGEST) {
    say('הסרטון גדול מדי (מקס׳ 50MB) — צלם קצר יותר', 'err')
    return
  }
  workout.films = new Map(workout.films).set(place, film)
  changed()
  say(`הסרטון יישלח ${whoAnswers().to} בסיום האימון ✓`)
}

interface Film {
  file: File
  /** Of its exercise in the day. */
  place: number
  exercise: string
  dayName: string
  /** Of its message: one whose answer got lost is not written twice. */
  entry?: string
}

/**
 * One after the other. Those that could not be sent are offered for another try, and the rest go on. Who has no
 * coach sends none.
 */
export async function uploadSetVideos(films: readonly Film[]): Promise<void> {
  const coach = films.length ? await whoTrains() : null
  if (coach && !coach.coach_email) return
  const failed: Film[] = []
  let why = ''
  for (const film of films) {
    const error = coach?.coach_email ? await send(film, coach.coach_email) : NO_LINE
    if (error === null) continue
    failed.push(film)
    why = error
  }
  const sent = films.length - failed.length
  if (sent) say(`${counted(sent, 'הסרטון נשלח', 'סרטוני תיעוד נשלחו')} ${whoAnswers().to} ✓`)
  if (failed.length)
    toast(`העלאת הסרטון נכשלה: ${why}`, 'err', {
      action: { label: 'נסה שוב', run: () => void uploadSetVideos(failed) },
      seconds: TEN_MINUTES,
    })
}

const TEN_MINUTES = 600
const NO_LINE = 'אין חיבור לשרת'

const say = (text: string, kind?: 'err') => toast(text, kind, { seconds: 4 })

/** Null: his coach has it. */
async function send(film: Film, coach_email: string): Promise<string | null> {
  const { file, place, exercise, dayName } = film
  film.entry ??= newEntry()
  const ending = (file.name.split('.').pop() ?? '').slice(0, 5) || 'mp4'
  const folder = `set-videos/${storageWho(app.currentEmail)}`
  const path = `${folder}/${fileStamp()}_${place}.${ending.replace(/\W/g, '') || 'mp4'}`
  const bucket = sb.storage('client-files')
  const uploaded = await bucket.upload(path, file)
  if (uploaded.error) return uploaded.error.message

  const message = writeToCoach(coach_email, {
    content: `🎥 תיעוד סט לבדיקה — ${exercise} (${dayName || 'אימון'})`,
    file_url: bucket.publicLink(path),
    file_name: `${safeName(exercise)}.${ending}`,
    entry: film.entry,
  })
  return refusal(await message.returning('id'), 'ההודעה לא נשמרה')
}

const safeName = (name: string): string => name.replace(/[^\w\u0590-\u05FF-]/g, '-').slice(0, 40)
