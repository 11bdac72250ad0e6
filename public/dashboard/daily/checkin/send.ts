/**
 * Sends the check-in: its row, then the weigh-in, the photos, and a message in the chat with the coach. Each week has
 * only one row, even after lost answers or from several devices.
 */
import { isWeight } from '../../../../domain/body.ts'
import { dayOf } from '../../../../domain/calendar.ts'
import { counted } from '../../../../domain/numbers.ts'
import { chatLink } from '../../../../domain/phone.ts'
import { mondayOf } from '../../../../domain/week.ts'
import { sb } from '../../../backend.ts'
import { isThereAlready, refusal } from '../../../rows/answers.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { progress, saveWeighIn } from '../../body/measured/weigh-ins.ts'
import { MOST_PHOTOS, uploadPhotos } from '../../body/photos/upload.ts'
import { coachFreezeBlockedAsync, coachOrOwner, coachWhatsAppNumber } from '../../coach.ts'
import { app, type Today } from '../../state.ts'
import { openChat } from '../../talk/chat/button.ts'
import { writeToCoach } from '../../talk/chat/write.ts'
import { beginAgain, type Draft, draftOf, forgetDraft, isUnfinished, markUnfinished } from './draft.ts'
import { type Checkin, readCheckin, checkin as sentOf } from './week.ts'
import { chatNotice, noticeTitle, sharedText } from './words.ts'

/** How long the message to the coach waits for photo uploads, in seconds. */
const PHOTO_PATIENCE = 40

let isSending = false
export const checkinIsSending = (): boolean => isSending

/**
 * Called by both buttons. Ignores presses while it is sending. With `whatsapp`, it also opens a message to the coach
 * there.
 */
export async function submitCheckin(today: Today, via?: 'whatsapp'): Promise<void> {
  if (isSending) return
  isSending = true
  changed()
  try {
    if (await coachFreezeBlockedAsync()) return
    const draft = draftOf(today)
    const photos = draft.photos.slice(0, MOST_PHOTOS)
    const checkin = rowOf(draft, photos.length)
    // Must come first: browsers open other apps only in direct response to a press.
    if (via) share(checkin, photos)
    await alone(() => send(today, checkin, photos))
  } finally {
    isSending = false
    changed()
  }
}

const rowOf = ({ photos: _, week, ...filled }: Draft, photoCount: number) => ({
  ...filled,
  client_email: app.currentEmail,
  coach_email: app.clientData!.coach_email,
  week_date: week ?? mondayOf(),
  weight: filled.weight && filled.weight > 0 ? filled.weight : null,
  notes: filled.notes.trim() || null,
  photo_count: photoCount || null,
})

type NewCheckin = ReturnType<typeof rowOf>

function share(checkin: NewCheckin, files: File[]): void {
  const text = sharedText(checkin, app.clientData?.name ?? null)
  if (files.length && navigator.canShare?.({ files, text })) {
    navigator.share({ files, text }).catch(() => {})
    return
  }
  const more = files.length ? '\n📸 התמונות נשלחו באפליקציה' : ''
  open(chatLink(coachWhatsAppNumber(), text + more), '_blank', 'noopener')
}

/** Runs `work` after any other tab has finished sending. */
const alone = <T>(work: () => Promise<T>): Promise<T> =>
  navigator.locks ? navigator.locks.request('checkin', work) : work()

async function send(today: Today, checkin: NewCheckin, photos: readonly File[]): Promise<void> {
  const mayBeStored = isUnfinished()
  markUnfinished(true)
  const answer = await sb.from('checkins').insert(checkin).returning()
  if (isThereAlready(answer.error)) return handleStored(today, checkin, photos, mayBeStored)
  const why = refusal(answer, 'לא נשמר')
  if (why !== null) {
    // After a lost answer, the row may be stored.
    const { status } = answer.error ?? { status: 0 }
    if (status >= 400 && status < 500) markUnfinished(mayBeStored)
    return toast(`שגיאה בשליחה — ${why}`, 'err', { seconds: 5 })
  }
  const row = answer.data![0]!
  await weigh(row)
  await sendPhotos(today, row, photos)
}

/** Uploads the photos, shows the check-in as sent, and tells the coach. `inAlbum`: how many were uploaded before. */
async function sendPhotos(today: Today, row: Checkin, photos: readonly File[], inAlbum = 0): Promise<void> {
  let why: string | null = null
  if (photos.length && !inAlbum) {
    const uploaded = await uploadPhotos(photos, 'checkin', PHOTO_PATIENCE)
    if (uploaded.isStored) inAlbum = uploaded.count
    why = uploaded.why
  }
  show(today, { ...row, photo_count: inAlbum })
  const missing = (row.photo_count ?? 0) - inAlbum
  const note = why
    ? ` ${counted(missing, 'תמונה אחת לא הועלתה', 'תמונות לא הועלו')}: ${why}`
    : missing > 0
      ? ` ${counted(missing, 'תמונה אחת', 'תמונות')} עוד לא באלבום, בדוק ב"תמונות התקדמות"`
      : ''
  toast(`✓ העדכון נשלח ${coachOrOwner().to}!${note}`, why ? 'err' : 'ok', {
    action: { label: "💬 לצ'אט", run: openChat },
    seconds: why ? 10 : 6,
  })
  await tellCoach(row, inAlbum)
}

/**
 * Handles a week whose check-in is already stored. If this device sent it and only the answer got lost, it completes
 * the remaining steps, with what the trainee has corrected since. If another device sent it, that device completes
 * them.
 */
async function handleStored(
  today: Today,
  checkin: NewCheckin,
  photos: readonly File[],
  isFromHere: boolean,
): Promise<void> {
  const { data: row } = await readCheckin(checkin.week_date)
  const isTold = row && isFromHere ? await complete(today, { ...row, ...checkin }, photos) : true
  if (!row || isTold === null) return toast('שגיאה בשליחה — אין תשובה מהשרת', 'err')
  if (!isTold) return
  show(today, row)
  toast(`העדכון של השבוע כבר נשלח${photos.length ? '. התמונות שבחרת כאן לא נשלחו' : ''}`, 'info', {
    seconds: 4,
  })
  forgetDraft()
}

function show(today: Today, sent: Checkin): void {
  if (sent.week_date === mondayOf(today.date)) sentOf.change(today, () => sent)
  else beginAgain(today)
}

/** Completes a check-in whose page closed during sending, or whose answer got lost. */
export const finishLater = (today: Today, row: Checkin): Promise<unknown> =>
  alone(() => complete(today, row, draftOf(today).photos.slice(0, MOST_PHOTOS)))

/**
 * Runs the steps after the row, but only those that aren't done yet. Returns whether the coach had been told before.
 * Null if that can't be found out: then the steps wait for the next press or the next start of the app.
 */
async function complete(today: Today, row: Checkin, photos: readonly File[]): Promise<boolean | null> {
  const day = dayOf(new Date(row.submitted_at))
  const { data: weighIns } = await progress.answer(app)
  if (!weighIns) return null
  if (!weighIns.some(({ date, weight }) => date === day && weight)) await weigh(row)
  const notices = sb.from('messages').select('id').eq('client_email', app.currentEmail)
  const album = sb.from('body_photos').select('photo_paths').eq('client_email', app.currentEmail)
  const [told, sets] = await Promise.all([
    notices.startsWith('content', noticeTitle(row)).limit(1),
    album.eq('source', 'checkin').gte('uploaded_at', row.submitted_at),
  ])
  if (!told.data || !sets.data) return null
  if (told.data.length) forgetDraft()
  else await sendPhotos(today, row, photos, sets.data.flatMap(({ photo_paths }) => photo_paths ?? []).length)
  return told.data.length > 0
}

/**
 * Saves the weight as a weigh-in of the day on which the check-in was sent. An implausible value would distort the
 * coach's averages.
 */
const weigh = async ({ weight, submitted_at }: Checkin): Promise<unknown> =>
  weight && isWeight(weight) && saveWeighIn({ weight }, dayOf(new Date(submitted_at)))

/** Sends the message to the coach. It is the last step, so the device can forget the draft. */
async function tellCoach(row: Checkin, photos: number): Promise<void> {
  const { error } = await writeToCoach(app.clientData!.coach_email!, { content: chatNotice(row, photos) })
  if (!error) forgetDraft()
}
