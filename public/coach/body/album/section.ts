/** Photos of the trainee's body, set by set, with what was measured on that day. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import type { Failure, Tables } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { showPhotos } from '../../../shared/photos/show-photos.ts'
import { date } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { fold } from '../../../ui/fold.ts'
import { loadFailed, skeleton } from '../../../ui/loading.ts'
import { recordOf, type Section } from '../../../ui/sections.ts'
import { whenNear } from '../../../ui/when-near.ts'
import type { Card } from '../../card.ts'
import './album.css'

type PhotoSet = Tables['body_photos']['row']

const MOST_SETS = 24

const measures = [
  ['waist', 'מותן'],
  ['shoulders', 'כתף'],
  ['arm', 'זרוע'],
  ['leg', 'רגל'],
  ['iliac', 'כסל'],
] as const

const albumOf = recordOf((_card: Card): { sets: PhotoSet[] | 'loading' | Failure } => ({ sets: 'loading' }))

export const albumSection: Section<Card> = {
  id: 'album',
  view(card) {
    const { sets } = albumOf(card)
    return fold({
      id: 'album',
      icon: '📸',
      title: 'אלבום התקדמות',
      summary: Array.isArray(sets) && sets[0] ? date(sets[0].uploaded_at) : nothing,
      body: () => album(card, sets),
    })
  },
  load: loadBodyAlbum,
}

/** Again, once there are new photos. */
export async function loadBodyAlbum(card: Card): Promise<void> {
  const { data, error } = await sb
    .from('body_photos')
    .select()
    .eq('client_email', card.email)
    .order('uploaded_at', 'desc')
    .limit(MOST_SETS)
  albumOf(card).sets = error ?? data
  changed()
}

function album(card: Card, sets: PhotoSet[] | 'loading' | Failure): TemplateResult {
  if (sets === 'loading') return skeleton()
  if (!Array.isArray(sets)) return loadFailed(() => loadBodyAlbum(card), `שגיאה: ${sets.message}`)
  if (!sets.length) return html`<p class="quiet">אין תמונות עדיין — יופיעו כאן כשתבנה תוכנית לפי תמונות.</p>`
  // Drawn once: each photo asks for a link of its own.
  return html`<ul class="list">${guard([sets], () => repeat(sets, ({ id }) => id, setView))}</ul>`
}

function setView({ uploaded_at, source, measurements, weak_points, photo_paths }: PhotoSet): TemplateResult {
  const measured = (measurements ?? {}) as Record<string, unknown>
  const sizes = measures.filter(([key]) => measured[key]).map(([key, word]) => `${word} ${measured[key]}`)
  const weak = Array.isArray(weak_points) ? weak_points.join(', ') : ''
  return html`
    <li class="stack">
      <header class="row wrap">
        <b>📅 ${date(uploaded_at)}</b>
        ${source === 'client' ? html`<span class="chip">📤 הועלה ע״י הלקוח</span>` : nothing}
      </header>
      ${sizes.length ? html`<p class="quiet">${sizes.join(' · ')}</p>` : nothing}
      <div class="photos" ${ref((place) => place && whenNear(place, () => showPhotos(place, photo_paths ?? [])))}></div>
      ${weak ? html`<p>נקודות חלשות: ${weak}</p>` : nothing}
    </li>`
}
