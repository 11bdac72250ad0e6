/**
 * Sends the check-in: its row, the weigh-in, the photos, and a message in the chat with the coach. The photos are
 * uploaded first, and then everything is stored at once. Each week has only one check-in.
 */
import { isWeight } from '../../../../domain/body.ts'
import { currentDay } from '../../../../domain/calendar.ts'
import { counted } from '../../../../domain/numbers.ts'
import { chatLink } from '../../../../domain/phone.ts'
import { mondayOf } from '../../../../domain/week.ts'
import { sb } from '../../../backend.ts'
import { isThereAlready, refusal } from '../../../rows/answers.ts'
import { once, storedBefore } from '../../../rows/once.ts'
import { isMeant } from '../../../shared/measuring/doubts.ts'
import { changed, redraw } from '../../../ui/draw.ts'
import { jumpTo } from '../../../ui/fold.ts'
import { toast } from '../../../ui/toast.ts'
import { loadWeighIns, weighIns } from '../../body/measured/weigh-ins.ts'
import { MOST_PHOTOS, photoSet, uploadPhotos } from '../../body/photos/upload.ts'
import { coachFreezeBlockedAsync, coachOrOwner, coachWhatsAppNumber } from '../../coach.ts'
import { app, type Today } from '../../state.ts'
import { openChat } from '../../talk/chat/button.ts'
import { writeToCoach } from '../../talk/chat/write.ts'
import { type Draft, draftOf, filledIn, forgetDraft } from './draft.ts'
import { type Checkin, readCheckin, checkin as sentOf } from './week.ts'
import { chatNotice, sharedText, unsentWords } from './words.ts'

/** How long the check-in waits for photo uploads, in seconds. */
const PHOTO_PATIENCE = 40

let isSending = false
export const checkinIsSending = (): boolean => isSending

/** Ignores presses while it is sending. With `whatsapp`, it also opens a message to the coach there. */
export async function submitCheckin(today: Today, via?: 'whatsapp'): Promise<void> {
  if (isSending) return
  isSending = true
  changed()
  try {
    if (await coachFreezeBlockedAsync()) return
    const draft = draftOf(today)
    const checkin = rowOf(draft)
    const { weight } = checkin
    if (weight && !isWeight(weight)) return toast('משקל לא תקין', 'err')
    if (weight && !(await isMeant(weight, currentDay(), weighIns()))) return
    // Must come first: browsers open other apps only in direct response to a press.
    if (via) share(checkin, draft.photos.slice(0, MOST_PHOTOS))
    await send(today, checkin, draft.photos)
  } finally {
    isSending = false
    changed()
  }
}

const rowOf = (draft: Draft) => ({
  ...filledIn(draft),
  client_email: app.currentEmail,
  coach_email: app.clientData!.coach_email,
  photo_count: Math.min(draft.photos.length, MOST_PHOTOS) || null,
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

/** The last uploaded photos, unless one of them failed. Pressing again doesn't upload them again. */
let uploaded: { photos: readonly File[]; files: ReturnType<typeof uploadPhotos> } | null = null

async function send(today: Today, checkin: NewCheckin, photos: readonly File[]): Promise<void> {
  if (uploaded?.photos !== photos)
    uploaded = { photos, files: uploadPhotos(photos, 'checkin', PHOTO_PATIENCE) }
  const { paths, why } = await uploaded.files
  if (why) uploaded = null
  const { client_email, coach_email, weight } = checkin
  const weighIn = { client_email, coach_email: coach_email!, date: currentDay(), weight }
  const answer = await once([
    sb.from('checkins').insert(checkin).returning(),
    writeToCoach(coach_email!, { content: chatNotice(checkin, paths.length) }),
    ...(paths.length ? [photoSet(paths, 'checkin')] : []),
    ...(weight ? [sb.from('progress_entries').upsert(weighIn, ['client_email', 'date'])] : []),
  ])
  if (isThereAlready(answer.error) || storedBefore(answer)) return showStored(today, checkin, photos)
  // The row rules refuse it if the trainee has got another coach since the page was loaded.
  if (answer.error)
    return toast(`שגיאה בשליחה — ${refusal(answer, 'רענן את הדף ונסה שוב')}`, 'err', { seconds: 5 })
  uploaded = null
  forgetDraft(today)
  show(today, { ...answer.data[0][0]!, photo_count: paths.length })
  const missing = (checkin.photo_count ?? 0) - paths.length
  const note = why
    ? ` ${counted(missing, 'תמונה אחת לא הועלתה', 'תמונות לא הועלו')}: ${why}`
    : missing > 0
      ? ` ${counted(missing, 'תמונה אחת', 'תמונות')} עוד לא באלבום, בדוק ב"תמונות התקדמות"`
      : ''
  toast(`✓ העדכון נשלח ${coachOrOwner().to}!${note}`, why ? 'err' : 'ok', {
    action: { label: "💬 לצ'אט", run: openChat },
    seconds: why ? 10 : 6,
  })
}

/** Another device has sent this week's check-in, or this one did before its notes were corrected. */
async function showStored(today: Today, { week_date }: NewCheckin, photos: readonly File[]): Promise<void> {
  const { data: row } = await readCheckin(week_date)
  if (!row) return toast('שגיאה בשליחה — אין תשובה מהשרת', 'err')
  if (!unsentWords(today, row)) forgetDraft(today)
  show(today, row)
  toast(`העדכון של השבוע כבר נשלח${photos.length ? '. התמונות שבחרת כאן לא נשלחו' : ''}`, 'info', {
    seconds: 4,
  })
}

function show(today: Today, sent: Checkin): void {
  void loadWeighIns()
  if (sent.week_date === mondayOf(today.date)) sentOf.change(today, () => sent)
  redraw()
  jumpTo('checkin-section') // the summary is shorter than the form, and would be above the screen
}
