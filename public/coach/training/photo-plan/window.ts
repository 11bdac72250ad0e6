/** The window for a training plan from body photos, in two steps: the photos, and then the measurements. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../../domain/address.ts'
import { goalWord } from '../../../../domain/goal.ts'
import { number } from '../../../../domain/numbers.ts'
import { press } from '../../../ui/button.ts'
import { chooseFiles } from '../../../ui/choose-file.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed, update } from '../../../ui/draw.ts'
import { bindChange, numberField, selectField } from '../../../ui/field.ts'
import { jumpTo } from '../../../ui/fold.ts'
import { status } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { formOf } from '../../profile-form.ts'
import { offerCredits, photoPlanRuns, readPhotoPlanCost, runPhotoPlan } from './build.ts'
import { type Girths, girthsOf, noGirths } from './girths.ts'
import './photo-plan.css'

/**
 * The position in this list is the slot number: `plan.photos` is created with one empty place for
 * each label, and the photo under label 2 is `plan.photos[2]`.
 */
const SLOTS = ['קדמי', 'גב', 'צד', 'מכווץ'] as const
/**
 * Used twice: joined into the filter of the file chooser, and again to check the file that came
 * back, since such a filter is only a hint to the browser.
 */
const KINDS = ['image/jpeg', 'image/png', 'image/webp']
const DAYS = [3, 4, 5, 6]

interface Photo {
  file: File
  /** A local URL for the preview. The photo isn't uploaded yet. */
  url: string
}

/** One opening of the window. */
interface PhotoPlan {
  card: Card
  /**
   * Missing only at first: the window draws itself from the plan, so the plan has to exist before
   * the window can be opened.
   */
  sheet?: Dialog
  step: 'photos' | 'girths'
  photos: (Photo | undefined)[]
  /**
   * Null until the cost has been read; the send button then shows no price.
   */
  price: number | null
  /** The error message. */
  message: string
}

/** By email: what the coach has filled in for each trainee, kept while the page is open. */
const typed = new Map<string, { girths: Girths; days: number }>()

/**
 * The defaults are stored before they are returned, so the fields that write into this object and
 * `run`, which asks for it again later, share the same one. Closing the window loses nothing that
 * was typed.
 */
function typedOf({ email }: Card) {
  const known = typed.get(email) ?? { girths: noGirths, days: 4 }
  typed.set(email, known)
  return known
}

export async function openPhotoPlanModal(card: Card): Promise<void> {
  if (!requireEdit()) return
  const plan: PhotoPlan = {
    card,
    step: 'photos',
    photos: SLOTS.map(() => undefined),
    price: null,
    message: '',
  }
  // The view is a function over `plan`, so each drawing reads the current step, photos and
  // message.
  plan.sheet = openSheet({ title: '🖼️ תוכנית לפי תמונות גוף', note: INTRO }, () => view(plan))
  // A local URL keeps its file in memory until it is revoked. The photos are looked up at closing
  // time, so this covers those in the slots by then; `choosePhoto` revokes the ones it replaces.
  void plan.sheet.closed.then(() => {
    for (const photo of plan.photos) if (photo) URL.revokeObjectURL(photo.url)
  })
  // The price is read last, so the coach can start choosing photos without waiting for it.
  update(plan, { price: await readPhotoPlanCost() })
}

const INTRO =
  'מעלים 4 תמונות + מדדים. הקוד מחשב את היחסים והנקודות החלשות, ה-AI מנתח את התמונות, ובונה תוכנית מותאמת. התמונות נשמרות לאלבום ההתקדמות.'

function view(plan: PhotoPlan): TemplateResult {
  const { step, message } = plan
  const running = photoPlanRuns()
  // The running build may belong to another trainee. It is named only if the emails differ, so
  // that the coach doesn't take it for this trainee's plan.
  const whose = running && running.email !== plan.card.email ? ` של ${nameOf(running.trainee)}` : ''
  // Runs on submit, so the main button of either step and the Enter key do the same. From the
  // second step it sends the measurements too; only the skip button passes true.
  const goOn = () => (step === 'photos' ? photoPlanNext(plan) : run(plan, false))
  return html`
    <form class="stack photo-plan" novalidate @submit=${press(goOn)}>
      ${step === 'photos' ? photos(plan) : girths(plan)}
      ${running ? status(`⏳ מנתח תמונות ובונה תוכנית${whose}... (עד דקה)`, 'busy') : status(message, 'err')}
      <footer class="buttons">${step === 'photos' ? next : send(plan, !!running)}</footer>
    </form>`
}

/**
 * The slot buttons have `type="button"`, because a plain button inside the form would submit it
 * and move on to the next step.
 */
const photos = (plan: PhotoPlan) => html`
  <h3>📷 העלה 4 תמונות (קדמי · גב · צד · מכווץ)</h3>
  <div class="slots">
    ${SLOTS.map(
      (label, slot) => html`
        <button type="button" aria-label=${`תמונה: ${label}`} @click=${press(() => choosePhoto(plan, slot))}>
          ${plan.photos[slot] ? html`<img src=${plan.photos[slot].url} alt="">` : html`<span aria-hidden="true">📷</span>`}
          <b>${label}</b>
        </button>`,
    )}
  </div>
  <p class="quiet">${traineeLine(plan.card)}</p>`

function traineeLine(card: Card): string {
  // Reads the profile form as typed, so a gender or goal that isn't saved yet counts here. Any
  // gender but 'female' is shown as a man, also an empty one.
  const { gender, goal } = formOf(card).typed
  const word = goal === 'recomp' ? 'ריקומפ' : goal ? goalWord(goal) : 'לא הוגדרה'
  return `מתאמן: ${nameOf(card.trainee)} · ${gender === 'female' ? 'אישה' : 'גבר'} · מטרה: ${word}`
}

/**
 * With no file chosen, the slot and the message stay as they were. A file of an unsupported type
 * changes only the message: the earlier photo keeps its slot.
 */
async function choosePhoto(plan: PhotoPlan, slot: number): Promise<void> {
  const [file] = await chooseFiles({ accept: KINDS.join(',') })
  if (!file) return
  // The browser leaves the type empty when it can't tell it, and such a file is accepted. So ''
  // and 'image/png' pass, while 'application/pdf' gets the message.
  const isPhoto = !file.type || KINDS.includes(file.type)
  plan.message = isPhoto ? '' : 'נתמכים: JPG, PNG, WEBP'
  if (isPhoto) {
    const before = plan.photos[slot]
    if (before) URL.revokeObjectURL(before.url)
    plan.photos[slot] = { file, url: URL.createObjectURL(file) }
  }
  changed()
}

const next = html`<button class="button main">✓ סיימתי — המשך למדדים</button>`

/**
 * One photo in any slot is enough to go on; the others may stay empty.
 */
function photoPlanNext(plan: PhotoPlan): void {
  const hasPhoto = plan.photos.some(Boolean)
  plan.message = hasPhoto ? '' : 'העלה לפחות תמונה אחת'
  if (hasPhoto) plan.step = 'girths'
  changed()
}

/**
 * Which girths are asked for depends on the typed gender. Each input builds a new `girths` object
 * instead of writing into the old one, because `noGirths` is the shared starting value of all
 * trainees.
 */
function girths({ card }: PhotoPlan): TemplateResult {
  const filled = typedOf(card)
  return html`
    <div>
      <h3>📏 היקפים (ס״מ)</h3>
      <p class="quiet">מלא את ההיקפים לניתוח מדויק, או דלג לתוכנית ברירת מחדל (לפי התמונות בלבד).</p>
    </div>
    <div class="grid">
      ${girthsOf(formOf(card).typed.gender === 'female').map(([name, label, example]) =>
        numberField({
          label,
          placeholder: String(example),
          value: filled.girths[name],
          input: (girth) => update(filled, { girths: { ...filled.girths, [name]: girth } }),
        }),
      )}
      ${selectField({
        label: 'ימי אימון',
        choices: DAYS.map((count): [number, string] => [count, String(count)]),
        ...bindChange(filled, 'days'),
      })}
    </div>`
}

const send = (plan: PhotoPlan, isRunning: boolean) => html`
  <button type="button" class="button" aria-disabled=${isRunning} @click=${press(() => run(plan, true))}>⏭️ דלג</button>
  <button class="button main" aria-disabled=${isRunning}>
    ✅ אשר ושלח${plan.price === null ? nothing : ` (${number(plan.price)} טוקנים)`}
  </button>`

/**
 * A falsy result from `runPhotoPlan` means there is no error to show, so the window closes.
 * Otherwise the result carries the reason, which ends up in a credit offer, in the window or in a
 * toast.
 */
async function run(plan: PhotoPlan, skipsGirths: boolean): Promise<void> {
  const { card, sheet } = plan
  // Empty slots drop out: [front, none, side, none] becomes a list of two files, without their
  // slot numbers.
  const photos = plan.photos.flatMap((photo) => photo?.file ?? [])
  const ended = await runPhotoPlan(card, { photos, skipsGirths, ...typedOf(card) })
  if (!ended) {
    // Must be read before `close`, after which the window no longer counts as open. A coach who
    // closed it earlier has turned to something else and isn't moved to the training section.
    const isWaiting = sheet!.isOpen
    await sheet!.close()
    if (isWaiting && card.isOpen()) jumpTo('training')
    return
  }
  const { why, lacksCredits } = ended
  if (lacksCredits) {
    await sheet!.close()
    return offerCredits(why)
  }
  plan.message = why
  // If the coach has closed the window, show the error as a toast.
  if (sheet!.isOpen) changed()
  else toast(`${nameOf(card.trainee)}: ${why}`, 'err', { seconds: 8 })
}
