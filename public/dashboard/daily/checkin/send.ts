/**
 * Sends the check-in: its row, then what follows from it (the weigh-in, the photos, a line in the chat with his
 * coach). One week has one row, whatever the line does and however many devices send.
 */
import { isWeight } from '../../../../domain/body.ts'
import { dayOf } from '../../../../domain/calendar.ts'
import { chatLink } from '../../../../domain/phone.ts'
import { mondayOf } from '../../../../domain/week.ts'
import { sb } from '../../../backend.ts'
import { isThereAlready, refusal } from '../../../rows/answers.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { coachFreezeBlockedAsync, coachWaNumber } from '../../app/coaching/coach.ts'
import { entries, loadProgressEntries, progress, writeEntry } from '../../body/measured/entry.ts'
import { MOST_PHOTOS, uploadPhotos } from '../../body/photos/upload.ts'
import { app, type Today } from '../../state.ts'
import { openChat } from '../../talk/chat/button.ts'
import { writeToCoach } from '../../talk/chat/write.ts'
import { beginAgain, type Draft, draftOf, forgetDraft, isUnfinished, markUnfinished } from './draft.ts'
import { type Checkin, readCheckin, checkin as sentOf } from './week.ts'
import { chatNotice, noticeTitle, sharedText } from './words.ts'

/** So long the message to his coach waits for the photos. */
const PHOTO_PATIENCE = 40

let isSending = false
export const checkinIsSending = (): boolean => isSending

/** Both buttons end here, and only one press of either counts. `whatsapp`: he tells his coach there as well. */
export async function submitCheckin(today: Today, via?: 'whatsapp'): Promise<void> {
  if (isSending) return
  isSending = true
  changed()
  try {
    if (await coachFreezeBlockedAsync()) return
    const draft = draftOf(today)
    const photos = draft.photos.slice(0, MOST_PHOTOS)
    const checkin = rowOf(draft, photos.length)
    // Before anything is written: a browser opens it only in answer to the press.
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
  open(chatLink(coachWaNumber(), text + more), '_blank', 'noopener')
}

/** Another tab that is in the middle of it goes first. */
const alone = <T>(work: () => Promise<T>): Promise<T> =>
  navigator.locks ? navigator.locks.request('checkin', work) : work()

async function send(today: Today, checkin: NewCheckin, photos: readonly File[]): Promise<void> {
  const mayStand = isUnfinished()
  markUnfinished(true)
  const answer = await sb.from('checkins').insert(checkin).returning()
  if (isThereAlready(answer.error)) return showStanding(today, checkin.week_date, mayStand)
  const why = refusal(answer, 'לא נשמר')
  if (why !== null) {
    // Without an answer it may have been stored all the same.
    const { status } = answer.error ?? { status: 0 }
    if (status >= 400 && status < 500) markUnfinished(mayStand)
    return toast(`שגיאה בשליחה — ${why}`, 'err', { seconds: 5 })
  }
  const row = answer.data![0]!
  await weigh(row)
  const { count, isStored } = photos.length
    ? await uploadPhotos(photos, 'checkin', PHOTO_PATIENCE)
    : { count: 0, isStored: false }
  const inAlbum = isStored ? count : 0
  show(today, { ...row, photo_count: inAlbum })
  toast('✓ העדכון נשלח למאמן!', 'ok', { action: { label: "💬 לצ'אט", run: openChat } })
  await tellCoach(row, inAlbum)
}

/** This week's was sent already: from here, and only the answer got lost, or from another device, which goes on itself. */
async function showStanding(today: Today, monday: string, isFromHere: boolean): Promise<void> {
  const answer = await readCheckin(monday)
  if (!answer.data) return toast('שגיאה בשליחה — אין תשובה מהשרת', 'err')
  show(today, answer.data)
  toast('העדכון של השבוע כבר נשלח', 'info')
  if (isFromHere) await complete(answer.data)
  else forgetDraft()
}

function show(today: Today, sent: Checkin): void {
  if (sent.week_date === mondayOf(today.date)) sentOf.change(today, () => sent)
  else beginAgain(today)
}

/** What an ended page left undone. */
export const finishLater = (row: Checkin): Promise<void> => alone(() => complete(row))

/** Each step looks first whether it was done. */
async function complete(row: Checkin): Promise<void> {
  const day = dayOf(new Date(row.submitted_at))
  if (!progress.of(app)) await loadProgressEntries()
  if (progress.of(app) && !entries().some(({ date, weight }) => date === day && weight)) await weigh(row)
  const own = sb.from('messages').select('id').eq('client_email', app.currentEmail)
  const told = await own.startsWith('content', noticeTitle(row)).limit(1)
  if (told.data?.length) forgetDraft()
  else if (told.data) await tellCoach(row, 0)
}

/** The weigh-in of the day on which he sent it. A slip of the finger would spoil his coach's averages. */
const weigh = async ({ weight, submitted_at }: Checkin): Promise<unknown> =>
  weight && isWeight(weight) && writeEntry({ weight }, dayOf(new Date(submitted_at)))

/** Only then is the check-in through, and the device lets go of it. */
async function tellCoach(row: Checkin, photos: number): Promise<void> {
  const { error } = await writeToCoach(app.clientData!.coach_email!, { content: chatNotice(row, photos) })
  if (!error) forgetDraft()
}
