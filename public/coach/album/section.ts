/** Photos of the trainee's body, set by set, with what was measured on that day. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import type { Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { showPhotos } from '../../shared/photos/show-photos.ts'
import { fullDate } from '../../ui/dates.ts'
import { slot } from '../../ui/draw.ts'
import { loadFailed } from '../../ui/loading.ts'
import type { Section } from '../../ui/sections.ts'
import { whenNear } from '../../ui/when-near.ts'
import type { Card } from '../card/card.ts'
import './album.css'

/**
 * One row is one set: its photos' paths and what was measured with them.
 */
type PhotoSet = Tables['body_photos']['row']

/**
 * With the newest first, older sets beyond this number are left out.
 */
const MOST_SETS = 24

/**
 * The first word is the key within the stored measurements, the second its label. The order here
 * is the order on screen.
 */
const measures = [
  ['waist', 'מותן'],
  ['shoulders', 'כתף'],
  ['arm', 'זרוע'],
  ['leg', 'רגל'],
  ['iliac', 'כסל'],
] as const

export const albumSection: Section<Card> = {
  id: 'album',
  // Draws only the heading and an empty slot. `loadBodyAlbum` fills it later, so both must use the
  // same slot name.
  view: () => html`
    <section id="album" class="card">
      <h2>📸 אלבום התקדמות</h2>
      ${slot('body-album')}
    </section>`,
  load: loadBodyAlbum,
}

async function loadBodyAlbum(card: Card): Promise<void> {
  const { data, error } = await sb
    .from('body_photos')
    .select()
    .eq('client_email', card.email)
    .order('uploaded_at', 'desc')
    .limit(MOST_SETS)
  // Loads again for the same card, and draws over the failure notice in the same slot.
  const retry = () => loadBodyAlbum(card)
  card.draw('body-album', error ? loadFailed(retry, `שגיאה: ${error.message}`) : album(data))
}

const album = (sets: PhotoSet[]): TemplateResult =>
  sets.length
    ? html`<ul class="list">${sets.map(setView)}</ul>`
    : html`<p class="quiet">אין תמונות עדיין — יופיעו כאן כשתבנה תוכנית לפי תמונות.</p>`

function setView({ uploaded_at, source, measurements, weak_points, photo_paths }: PhotoSet): TemplateResult {
  // The cast checks nothing; it only lets the keys be looked up. Null becomes an empty object, so
  // that lookup can't throw.
  const measured = (measurements ?? {}) as Record<string, unknown>
  // Missing, empty and zero values are left out: a waist of 80 with an arm of 0 lists just the
  // waist.
  const sizes = measures.filter(([key]) => measured[key]).map(([key, word]) => `${word} ${measured[key]}`)
  const weak = Array.isArray(weak_points) ? weak_points.join(', ') : ''
  // lit-html calls the `ref` function with the element, and with undefined when it goes away,
  // hence the check. `whenNear` is left to decide when the photos are shown.
  return html`
    <li class="stack">
      <header class="row wrap">
        <b>📅 ${fullDate(uploaded_at)}</b>
        ${source === 'client' ? html`<span class="chip">📤 הועלה ע״י הלקוח</span>` : nothing}
      </header>
      ${sizes.length ? html`<p class="quiet">${sizes.join(' · ')}</p>` : nothing}
      <div class="photos" ${ref((place) => place && whenNear(place, () => showPhotos(place, photo_paths ?? [])))}></div>
      ${weak ? html`<p>נקודות חלשות: ${weak}</p>` : nothing}
    </li>`
}
