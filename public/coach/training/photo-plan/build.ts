/** Builds a plan from photos. The coach pays on delivery, so the price and the balance are checked before the build. */
import { nameOf } from '../../../../domain/address.ts'
import { PHOTO_PLAN, photoPlanCost } from '../../../../domain/credits.ts'
import { number } from '../../../../domain/numbers.ts'
import { openDays, type StoredDay } from '../../../../domain/training/plan.ts'
import { sb } from '../../../backend.ts'
import { AI_TIMEOUT } from '../../../session/session.ts'
import { base64Of } from '../../../shared/ai/attachments.ts'
import { chargeDelivered, loadBalance, openTokenShop, wallet } from '../../../shared/credits/wallet.ts'
import { shrinkPhoto } from '../../../shared/photos/shrink-photo.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { loadBodyAlbum } from '../../body/album/section.ts'
import { type Card, openCardOf } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { formOf } from '../../profile-form.ts'
import { panel } from '../../state.ts'
import { handOverDays, mayTakeDays } from '../plan/plan.ts'
import { areComplete, type Girths, noGirths } from './girths.ts'

/** Returns the price of the next plan in credits. Null if it couldn't be read. */
export async function readPhotoPlanCost(): Promise<number | null> {
  const { data } = await sb
    .from('token_usage')
    .select('id')
    .eq('coach_email', panel.coachEmail)
    .eq('kind', 'photo_plan')
    .limit(PHOTO_PLAN.firstOnes)
  return data && photoPlanCost(data.length)
}

/** Why nothing was built, or null on success. `why` is empty if the coach can already see the reason. */
type Ended = { why: string; lacksCredits?: true } | null

interface Asked {
  photos: readonly File[]
  girths: Girths
  /** Build the plan from the photos alone. */
  skipsGirths: boolean
  days: number
}

/** The card whose plan is being built. Only one at a time, because the price depends on the number of earlier plans. */
let running: Card | null = null
export const photoPlanRuns = (): Card | null => running

export async function runPhotoPlan(card: Card, asked: Asked): Promise<Ended> {
  if (running || !requireEdit()) return { why: '' }
  if (!mayTakeDays(card)) return { why: 'התוכנית של המתאמן לא נטענה. רענן את הדף ונסה שוב.' }
  const { photos, girths, skipsGirths, days } = asked
  const { gender, goal } = formOf(card).typed
  const isWoman = gender === 'female'
  if (!photos.length) return { why: 'העלה לפחות תמונה אחת' }
  if (!skipsGirths && !areComplete(girths, isWoman))
    return { why: 'מלא את כל ההיקפים בטווח 15-250 ס״מ (או לחץ דלג)' }
  const measurements = Object.fromEntries(
    Object.entries(skipsGirths ? noGirths : girths).map(([name, girth]) => [name, girth ?? 0]),
  ) as Record<keyof Girths, number>

  running = card
  changed()
  try {
    const [price, isRead] = await Promise.all([readPhotoPlanCost(), loadBalance(panel.coachEmail)])
    if (price === null || !isRead) return { why: 'לא הצלחנו לבדוק את המחיר והיתרה. לא חויבת, נסה שוב.' }
    if (wallet.balance! < price)
      return { why: `אין מספיק טוקנים (נדרש ${number(price)})`, lacksCredits: true }
    const copies = await Promise.all(photos.map(async (photo) => (await shrinkPhoto(photo, SIZE)) ?? photo))
    const body = {
      images: await Promise.all(copies.map(imageOf)),
      client_email: card.email,
      gender: gender || 'male',
      goal: goal || 'recomp',
      days,
      measurements,
    }
    const { data, error } = await sb.call<Built | null>('photo-plan', body, AI_TIMEOUT)
    if (error) return { why: error.status ? error.message : `שגיאה: ${error.message}` }
    if (!data?.plan?.length) return { why: 'התוכנית לא התקבלה. נסה שוב.' }
    await deliver(card, { ...data, price, copies, measurements })
    return null
  } catch (failure) {
    return { why: `שגיאה: ${(failure as Error).message}` }
  } finally {
    running = null
    changed()
  }
}

/** The longer side, in pixels. The album keeps every photo at this size, and the AI sees no more in a larger one. */
const SIZE = { longest: 2048 }

const imageOf = async (photo: Blob) => ({
  media_type: photo.type || 'image/jpeg',
  data: await base64Of(photo),
})

interface Built {
  plan: StoredDay[]
  weak_points: string[]
}

interface Delivery extends Built {
  price: number
  copies: Blob[]
  measurements: Record<keyof Girths, number>
}

async function deliver(card: Card, built: Delivery): Promise<void> {
  const { plan, weak_points, price } = built
  const isKept = await keepInAlbum(card, built)
  const isTaken = await handOverDays(card, openDays(plan))
  const open = openCardOf(card)
  if (open && isKept) void loadBodyAlbum(open)
  if (!isTaken) {
    const album = isKept ? ' התמונות שמורות באלבום שלו.' : ''
    const why = 'התוכנית לפי התמונות נבנתה אחרי שיצאת מהכרטיס, ולא חויבת עליה.'
    return toast(`${nameOf(card.trainee)}: ${why}${album}`, 'info', { seconds: 8 })
  }
  await chargeDelivered({ amount: price, label: 'תוכנית לפי תמונות', kind: 'photo_plan' })
  const weak = weak_points.length ? ` · נקודות חלשות: ${weak_points.join(', ')}` : ''
  toast(`✅ תוכנית נבנתה לפי התמונות${weak}`, 'ok', { seconds: 5 })
}

/** Stores as many photos as possible in the trainee's private album. Returns false if there are none in it. */
async function keepInAlbum({ email }: Card, built: Delivery): Promise<boolean> {
  const { copies, measurements, weak_points } = built
  const now = Date.now()
  const bucket = sb.storage('body-photos')
  const uploads = await Promise.all(
    copies.map((photo, index) => {
      const ending = photo.type.split('/')[1]?.replace('jpeg', 'jpg') || 'jpg'
      const contentType = photo.type || 'image/jpeg'
      return bucket.upload(`${email}/${now}_${index}.${ending}`, photo, { contentType, overwrite: true })
    }),
  )
  const photo_paths = uploads.flatMap(({ data }) => data?.path ?? [])
  if (!photo_paths.length) return false
  const row = { client_email: email, coach_email: panel.coachEmail, photo_paths, measurements, weak_points }
  return !(await sb.from('body_photos').insert(row)).error
}

/** Call after the window has closed for lack of credits. */
export const offerCredits = (why: string): void => {
  toast(why, 'err', { seconds: 5 })
  openTokenShop()
}
