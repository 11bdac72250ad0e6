/** The trainee's body photos in sets, each with the measurements of its day. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { ref } from 'lit-html/directives/ref.js'
import type { Tables } from '../../../../backend/client/client.ts'
import { numbersIn, textOf } from '../../../../domain/json.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { showPhotos } from '../../../shared/photos/show-photos.ts'
import { date } from '../../../ui/dates.ts'
import { fold } from '../../../ui/fold.ts'
import { eachRow } from '../../../ui/list-row.ts'
import type { Section } from '../../../ui/sections.ts'
import { whenNear } from '../../../ui/when-near.ts'
import type { Card } from '../../card.ts'
import './album.css'

type PhotoSet = Tables['body_photos']['row']

/**
 * Older sets than these are not loaded, and the album doesn't say so.
 */
const MOST_SETS = 24

/**
 * Pairs of a key in the stored measurements and the word shown for it. The order here is the order
 * on the page.
 */
const measures = [
  ['waist', 'מותן'],
  ['shoulders', 'כתף'],
  ['arm', 'זרוע'],
  ['leg', 'רגל'],
  ['iliac', 'כסל'],
] as const

/**
 * Newest first. The summary relies on this, as it takes the date of the first set.
 */
const photos = reading((card: Card) => {
  const rows = sb.from('body_photos').select().eq('client_email', card.email)
  return rows.order('uploaded_at', 'desc').limit(MOST_SETS)
})

export const albumSection: Section<Card> = {
  id: 'album',
  view: (card) =>
    fold({
      id: 'album',
      icon: '📸',
      title: 'אלבום התקדמות',
      summary: photos.gist(card, ([newest]) => newest && date(newest.uploaded_at)),
      // A function, so the album is built only when the fold asks for its body.
      body: () => photos.view(card, 'התמונות לא נטענו', album),
    }),
  load: photos.load,
}

/** Reloads the album. Call when there are new photos. */
export const loadBodyAlbum = photos.load

/**
 * The guard compares the array itself, not its contents. The photos are therefore drawn again when
 * a load brings a new array, but not when something else on the page changes.
 */
function album(sets: readonly PhotoSet[]): TemplateResult {
  if (!sets.length) return html`<p class="quiet">אין תמונות עדיין — יופיעו כאן כשתבנה תוכנית לפי תמונות.</p>`
  // Render unchanged photos only once, because each requests its own link.
  return html`<ul class="list">${guard([sets], () => eachRow(sets, setView))}</ul>`
}

/**
 * Draws one set. The photos are requested only when their box comes near the screen. lit calls the
 * ref with undefined when the element goes away, which is why the element is checked first.
 */
function setView({ uploaded_at, source, measurements, weak_points, photo_paths }: PhotoSet): TemplateResult {
  const measured = numbersIn(measurements)
  // Leaves out sizes that are missing or 0: a waist of 80 and an arm of 0 give only "מותן 80".
  const sizes = measures.filter(([key]) => measured[key]).map(([key, word]) => `${word} ${measured[key]}`)
  // Anything but a list gives an empty text, and the line of weak points is then not drawn.
  const weak = Array.isArray(weak_points) ? weak_points.map(textOf).join(', ') : ''
  return html`
    <li class="stack">
      <header class="row wrap">
        <b>📅 ${date(uploaded_at)}</b>
        ${source === 'client' ? html`<span class="chip">📤 הועלה ע״י הלקוח</span>` : nothing}
      </header>
      ${sizes.length ? html`<p class="quiet">${sizes.join(' · ')}</p>` : nothing}
      <div class="photos" ${ref((element) => element && whenNear(element, () => showPhotos(element, photo_paths ?? [])))}></div>
      ${weak ? html`<p>נקודות חלשות: ${weak}</p>` : nothing}
    </li>`
}
