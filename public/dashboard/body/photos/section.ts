/** The trainee's progress photos: uploaded by the trainee, sent with check-ins, or taken by the coach. */
import { html, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { ref } from 'lit-html/directives/ref.js'
import type { Tables } from '../../../../backend/client/client.ts'
import { counted } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { chooseFiles } from '../../../ui/choose-file.ts'
import { date, shortDate } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { foldCard } from '../../../ui/fold.ts'
import { toast } from '../../../ui/toast.ts'
import { whenNear } from '../../../ui/when-near.ts'
import type { AppSection } from '../../parts.ts'
import { app, type Today } from '../../state.ts'
import './photos.css'
import { isCoached } from '../../coach.ts'
import { addToAlbum, uploadPhotos } from './upload.ts'

type PhotoSet = Pick<Tables['body_photos']['row'], 'photo_paths' | 'uploaded_at'>

const NEWEST_SETS = 12
const LINK_SECONDS = 3600

const album = reading((_today: Today) => {
  const query = sb.from('body_photos').select('photo_paths,uploaded_at').eq('client_email', app.currentEmail)
  return query.order('uploaded_at', 'desc').limit(NEWEST_SETS)
})

let isUploading = false

export const photosSection: AppSection = {
  id: 'progress-photos-section',
  view,
  load: album.load,
  waitsForData: true,
}

function view(today: Today): TemplateResult {
  const summary = album.gist(today, ([newest]) => newest && date(newest.uploaded_at))
  const upload = html`
    <button type="button" class="button" id="pp-btn" @click=${press(() => choosePhotos(today))}>
      ${isUploading ? 'מעלה...' : '📷 העלה תמונה'}
    </button>`
  return foldCard({
    id: 'progress-photos-section',
    icon: '📸',
    title: 'תמונות התקדמות',
    summary: isUploading ? 'מעלה...' : summary,
    tools: upload,
    body: () => html`
          <p class="quiet">${
            isCoached()
              ? 'התמונות נשלחות למאמן שלך ומופיעות באלבום ההתקדמות שלך (מתוארכות).'
              : 'התמונות מופיעות באלבום ההתקדמות שלך (מתוארכות), ורק אתה ומנהל המערכת רואים אותן.'
          }</p>
          ${album.view(today, 'התמונות לא נטענו', gallery, 1)}`,
  })
}

function gallery(sets: PhotoSet[]): TemplateResult {
  if (!sets.length) return html`<p class="quiet">עדיין אין תמונות. העלה את הראשונה 📷</p>`
  const photos = sets.flatMap(({ photo_paths, uploaded_at }) =>
    (photo_paths ?? []).map((path) => ({ path, day: shortDate(uploaded_at) })),
  )
  if (!photos.length) return html`<p class="quiet">אין תמונות.</p>`
  // `guard` skips unchanged photos. Each one requests its own link, and only when it scrolls near the screen.
  return html`<ul id="pp-gallery">${guard([sets], () => photos.map(photoView))}</ul>`
}

const photoView = ({ path, day }: { path: string; day: string }): TemplateResult => html`
  <li>
    <a target="_blank" rel="noopener" title=${day} ${ref((link) => link && whenNear(link, () => show(link as HTMLAnchorElement, path)))}>
      <img alt=${`תמונה מ־${day}`} hidden>
      <small>${day}</small>
    </a>
  </li>`

/** Shows a photo through an expiring link, because body photos are private. */
async function show(link: HTMLAnchorElement, path: string): Promise<void> {
  const { data } = await sb.storage('body-photos').signedLink(path, LINK_SECONDS)
  if (!data) return
  const image = link.querySelector('img')!
  link.href = image.src = data
  image.hidden = false
}

async function choosePhotos(today: Today): Promise<void> {
  const photos = await chooseFiles({ accept: 'image/*', several: true })
  if (photos.length) await uploadProgressPhotos(today, photos)
}

async function uploadProgressPhotos(today: Today, photos: readonly File[]): Promise<void> {
  isUploading = true
  changed()
  const { paths, why } = await uploadPhotos(photos, 'client').finally(() => {
    isUploading = false
    changed()
  })
  const count = paths.length
  if (!count) return toast(`ההעלאה נכשלה${why ? `: ${why}` : ''}`, 'err', { seconds: 6 })
  if (!(await addToAlbum(paths, 'client'))) return toast('שגיאה בהעלאה', 'err')
  const done = isCoached()
    ? `${counted(count, 'התמונה נשלחה', 'תמונות נשלחו')} למאמן ✓`
    : `${counted(count, 'התמונה נשמרה', 'תמונות נשמרו')} ✓`
  if (why) toast(`${done} · השאר לא הועלו: ${why}`, 'err', { seconds: 6 })
  else toast(done)
  await album.load(today)
}
