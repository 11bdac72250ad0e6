/** The weekly check-in for the coach: weight, photos, four ratings and a few words. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { isWeight, latestWeighed } from '../../../../domain/body.ts'
import { counted, number } from '../../../../domain/numbers.ts'
import { mondayOf } from '../../../../domain/week.ts'
import { press } from '../../../ui/button.ts'
import { chooseFiles } from '../../../ui/choose-file.ts'
import { date } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { numberField, textArea } from '../../../ui/field.ts'
import { foldCard } from '../../../ui/fold.ts'
import { weighIns } from '../../body/measured/weigh-ins.ts'
import { MOST_PHOTOS } from '../../body/photos/upload.ts'
import { coachOrOwner, hasCoach } from '../../coach.ts'
import type { AppSection } from '../../parts.ts'
import type { Today } from '../../state.ts'
import './checkin.css'
import { type Draft, draftOf, fill, weekOf } from './draft.ts'
import { checkinIsSending, submitCheckin } from './send.ts'
import { unsent } from './unsent.ts'
import { type Checkin, checkin } from './week.ts'
import { unsentWords } from './words.ts'

/**
 * Switches one card between a form and a summary, by whether this week's check-in was sent. The
 * form's inputs write to the shared draft through fill, which also keeps it on the device. Sending
 * gets only the day and finds the same draft through draftOf, so a field that bypasses fill would
 * be lost when the page closes. Once the sent row is in the reading, the next draw gives the
 * summary.
 */
const RATINGS = [
  ['energy_level', '⚡ אנרגיה', 'אנרגיה'],
  ['sleep_quality', '😴 שינה', 'שינה'],
  ['motivation', '🔥 מוטיבציה', 'מוטיבציה'],
  ['adherence', '✅ עמידה בתכנית', 'עמידה בתכנית'],
] as const

export const checkinSection: AppSection = {
  id: 'checkin-section',
  view: (today) => (hasCoach() ? view(today) : null),
}

/**
 * An answer that isn't known yet counts as not sent for the icon and the title. The card starts
 * open if there is something to finish: a draft that was begun, or typed words that the sent
 * check-in lacks.
 */
function view(today: Today): TemplateResult {
  const sent = checkin.of(today)
  const isSent = !!sent
  // An unsent form names the draft's own week, because one begun on Sunday may still count for
  // that week after midnight.
  const monday = date(isSent ? mondayOf(today.date) : weekOf(draftOf(today)))
  return foldCard({
    id: 'checkin-section',
    icon: isSent ? '✅' : '📋',
    title: isSent ? "צ'ק-אין שבועי נשלח!" : `איך הייתה השבוע? (${monday})`,
    summary: isSent ? `שבוע ${monday}` : nothing,
    startsOpen: sent ? !!unsentWords(today, sent) : !!draftOf(today).week,
    // This inner value comes from the reading itself and hides the outer one. Null means that
    // nothing was sent, which leads to the form.
    body: () =>
      checkin.view(today, 'העדכון השבועי לא נטען', (sent) => (sent ? summary(today, sent) : form(today))),
  })
}

/**
 * The fields are locked while sending because success clears the draft, and anything typed
 * meanwhile would vanish with it. The buttons stand outside the fieldset, so each needs its own
 * lock. Notes are stored without a redraw, since nothing else in the form shows them.
 */
function form(today: Today): TemplateResult {
  const draft = draftOf(today)
  const isSending = checkinIsSending()
  const { the, to } = coachOrOwner()
  const { weight } = draft
  // Only a placeholder: if the trainee types no weight, the draft's weight stays null and no
  // weigh-in is stored.
  const newest = latestWeighed(weighIns())?.weight
  return html`
    <form class="stack checkin" novalidate @submit=${press(() => submitCheckin(today))}>
      <fieldset class="stack" ?disabled=${isSending}>
        ${numberField({
          label: '⚖️ משקל (ק״ג)',
          value: weight,
          placeholder: newest ? number(newest) : undefined,
          hint: weight && !isWeight(weight) ? 'משקל הוא בין 20 ל־500 ק״ג' : undefined,
          input: (weight) => {
            fill(draft, { weight })
            changed()
          },
        })}
        ${photoPicker(draft)}
        ${RATINGS.map(([name, label]) => slider(draft, name, label))}
        ${textArea({
          label: `💬 הערות / שאלות ${to}`,
          placeholder: `שתף את ${the} בחוויות, קשיים, שאלות או הצלחות מהשבוע...`,
          value: draft.notes,
          input: (notes) => fill(draft, { notes }),
        })}
      </fieldset>
      <button class="button main wide tall" ?disabled=${isSending}>
        ${isSending ? 'שולח...' : `שלח ${to} באפליקציה 📤`}
      </button>
      <button type="button" class="button wide" ?disabled=${isSending} @click=${press(() => submitCheckin(today, 'whatsapp'))}>
        <span>🟢 שלח בוואטסאפ <small class="quiet">(נשמר גם באפליקציה)</small></span>
      </button>
    </form>`
}

/**
 * The count covers all the chosen files, even beyond MOST_PHOTOS, and the hint then tells how many
 * will go.
 */
const photoPicker = (draft: Draft): TemplateResult => html`
  <div class="field">
    <span class="label">📸 תמונות (לא חובה)</span>
    <button type="button" class="button wide" @click=${press(() => choosePhotos(draft))}>
      ${draft.photos.length ? `${counted(draft.photos.length, 'תמונה אחת נבחרה', 'נבחרו')} ✓` : 'בחר תמונות'}
    </button>
    ${draft.photos.length > MOST_PHOTOS ? html`<p class="hint">יישלחו ${MOST_PHOTOS} הראשונות</p>` : nothing}
  </div>`

/**
 * A new choice replaces the earlier one, and closing the chooser without a file keeps it. Pass a
 * new array rather than changing the old one: send.ts compares the array itself to decide whether
 * the photos are already uploaded.
 */
async function choosePhotos(draft: Draft): Promise<void> {
  const photos = await chooseFiles({ accept: 'image/*', several: true })
  if (photos.length) fill(draft, { photos })
  changed()
}

/**
 * Uses live to compare with the slider's actual position instead of the last drawn value, so a
 * dragged slider still follows the draft when that is reset. The input gives text, so "7" becomes
 * 7 before it is kept.
 */
const slider = (draft: Draft, name: (typeof RATINGS)[number][0], label: string): TemplateResult => html`
  <label class="rating">
    <span>${label}</span><b class="num">${draft[name]}</b>
    <input
      type="range" min="1" max="10" .value=${live(String(draft[name]))}
      @input=${({ currentTarget }: Event) => {
        fill(draft, { [name]: Number((currentTarget as HTMLInputElement).value) })
        changed()
      }}
    >
  </label>`

/**
 * Leaves out what is null or 0: with no weight and two photos, only the photo chip appears, and
 * with neither the whole row is gone. Ratings use the label without an emoji, the third item in
 * RATINGS.
 */
const summary = (today: Today, sent: Checkin): TemplateResult => html`
  <div class="stack checkin">
    <p>שבוע ${date(sent.week_date)} — כל הכבוד!</p>
    ${
      sent.weight || sent.photo_count
        ? html`
          <p class="chips">
            ${sent.weight ? html`<span class="chip">⚖️ ${sent.weight} ק״ג</span>` : nothing}
            ${sent.photo_count ? html`<span class="chip">📸 ${counted(sent.photo_count, 'תמונה אחת', 'תמונות')}</span>` : nothing}
          </p>`
        : nothing
    }
    <div class="figures">
      ${RATINGS.map(
        ([name, , label]) => html`
          <div class="tile"><b class="num big"><bdi dir="ltr">${sent[name]}/10</bdi></b><span>${label}</span></div>`,
      )}
    </div>
    ${sent.notes ? html`<p class="lines" dir="auto">${sent.notes}</p>` : nothing}
    ${unsent(today, sent)}
  </div>`
