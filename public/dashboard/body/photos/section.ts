/** The trainee's progress photos: uploaded by the trainee, sent with check-ins, or taken by the coach. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { ref } from 'lit-html/directives/ref.js'
import type { Tables } from '../../../../backend/client/client.ts'
import { counted } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { reading } from '../../../rows/reading.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { chooseFiles } from '../../../ui/choose-file.ts'
import { date, shortDate } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { foldCard } from '../../../ui/fold.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { toast } from '../../../ui/toast.ts'
import { whenNear } from '../../../ui/when-near.ts'
import type { AppSection } from '../../parts.ts'
import { app, type Today } from '../../state.ts'
import './photos.css'
import { isCoached } from '../../coach.ts'
import { addToAlbum, uploadPhotos } from './upload.ts'

type PhotoSet = Pick<Tables['body_photos']['row'], 'photo_paths' | 'uploaded_at'>

/**
 * Counts sets, not photos: one upload of several photos is a single set.
 */
const NEWEST_SETS = 12
/**
 * One hour, after which a photo's link stops working.
 */
const LINK_SECONDS = 3600

/**
 * Newest first, which the summary relies on when it takes the first set's date.
 */
const album = reading((_today: Today) => {
  const query = sb.from('body_photos').select('photo_paths,uploaded_at').eq('client_email', app.currentEmail)
  return query.order('uploaded_at', 'desc').limit(NEWEST_SETS)
})

/**
 * This flag and the next belong to the module, not to a day's album. Changing either one needs
 * `changed()` afterwards for the screen to follow.
 */
let isUploading = false
/** A press on a photo removes it instead of opening it. */
let isRemoving = false

export const photosSection: AppSection = {
  id: 'progress-photos-section',
  view,
  load: album.load,
  waitsForData: true,
}

function view(today: Today): TemplateResult {
  // With an empty album `newest` is undefined, so the summary has no date.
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
          ${album.view(today, 'התמונות לא נטענו', (sets) => gallery(today, sets), 1)}`,
  })
}

/**
 * Handles two kinds of empty: no sets at all, and sets whose `photo_paths` are null or empty.
 */
function gallery(today: Today, sets: PhotoSet[]): TemplateResult {
  if (!sets.length) return html`<p class="quiet">עדיין אין תמונות. העלה את הראשונה 📷</p>`
  // Flattens the sets into one list, in which photos of the same set share its upload day.
  const photos = sets.flatMap(({ photo_paths, uploaded_at }) =>
    (photo_paths ?? []).map((path) => ({ id: path, day: shortDate(uploaded_at) })),
  )
  if (!photos.length) return html`<p class="quiet">אין תמונות.</p>`
  // `guard` skips unchanged photos. Each one requests its own link, and only when it scrolls near the screen.
  return html`
    <ul id="pp-gallery">${guard([sets, isRemoving], () => eachRow(photos, (photo) => photoView(today, photo)))}</ul>
    ${isRemoving ? html`<p class="quiet">לחץ על התמונה שברצונך למחוק.</p>` : nothing}
    <button type="button" class="button bare" aria-pressed=${isRemoving} @click=${() => setRemoving(!isRemoving)}>
      ${isRemoving ? 'סיום' : '🗑 מחק תמונה'}
    </button>`
}

/**
 * `isRemoving` is among the values `guard` compares, so the redraw rebuilds the rows with or
 * without their delete buttons.
 */
function setRemoving(now: boolean): void {
  isRemoving = now
  changed()
}

/** `id` is the photo's path. */
interface Photo {
  /**
   * Also identifies the photo to `remove_photo` and to the storage that signs its link.
   */
  id: string
  day: string
}

/**
 * The `ref` callback is a new function at each render, so lit calls it again, first with undefined
 * and then with the element. The check for `href` stops a photo that already has its link from
 * requesting another.
 */
const photoView = (today: Today, photo: Photo): TemplateResult => html`
  <li>
    <a target="_blank" rel="noopener" title=${photo.day} ${ref((link) => link && !link.hasAttribute('href') && whenNear(link, () => show(link as HTMLAnchorElement, photo.id)))}>
      <img alt=${`תמונה מ־${photo.day}`} hidden>
      <small>${photo.day}</small>
    </a>
    ${
      isRemoving
        ? html`<button type="button" aria-label=${`מחק את התמונה מ־${photo.day}`} @click=${press(() => removePhoto(today, photo))}>🗑</button>`
        : nothing
    }
  </li>`

async function removePhoto(today: Today, { id, day }: Photo): Promise<void> {
  const question = `למחוק את התמונה מ־${day}?\n${isCoached() ? 'היא תימחק גם מהאלבום שהמאמן רואה, ואי אפשר לשחזר אותה.' : 'אי אפשר לשחזר אותה.'}`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  // The server removes the photo first. If that fails, the local album stays as it was and the
  // photo remains visible.
  if (!succeeded(await once(sb.rpc('remove_photo', { p_path: id })), 'התמונה לא נמחקה')) return
  // Takes the path out of its set and drops sets left empty: removing a from [a, b] leaves [b],
  // while [a] disappears entirely. The gallery then shows its text for an album without photos.
  album.change(today, (sets) =>
    sets
      .map((set) => ({ ...set, photo_paths: (set.photo_paths ?? []).filter((path) => path !== id) }))
      .filter(({ photo_paths }) => photo_paths.length),
  )
  // An empty gallery has no button for leaving removal mode, so the mode would still be on when
  // the next photo is added.
  if (!album.of(today)?.length) setRemoving(false)
  void album.load(today) // older photos take the free places
  toast('התמונה נמחקה ✓')
}

/** Shows a photo through an expiring link, because body photos are private. */
async function show(link: HTMLAnchorElement, path: string): Promise<void> {
  // Without a link the image stays hidden and `href` stays unset, so a later render may request it
  // again.
  const { data } = await sb.storage('body-photos').signedLink(path, LINK_SECONDS)
  if (!data) return
  const image = link.querySelector('img')!
  // The same link shows the photo in the gallery and opens it in a new tab.
  link.href = image.src = data
  image.hidden = false
}

/**
 * Choosing no files ends here, without a message.
 */
async function choosePhotos(today: Today): Promise<void> {
  const photos = await chooseFiles({ accept: 'image/*', several: true })
  if (photos.length) await uploadProgressPhotos(today, photos)
}

async function uploadProgressPhotos(today: Today, photos: readonly File[]): Promise<void> {
  isUploading = true
  changed()
  // `finally` also resets the button when the upload throws. Photos that outlast the default ten
  // minutes are missing from `paths`, and `uploadPhotos` adds them to the album itself when they
  // arrive.
  const { paths, why } = await uploadPhotos(photos, 'client').finally(() => {
    isUploading = false
    changed()
  })
  const count = paths.length
  // `why` is null when no upload reported an error in time, and the message then gives no reason.
  if (!count) return toast(`ההעלאה נכשלה${why ? `: ${why}` : ''}`, 'err', { seconds: 6 })
  // The gallery reads rows of `body_photos`, so stored files don't appear until a row names their
  // paths.
  if (!(await addToAlbum(paths, 'client'))) return toast('שגיאה בהעלאה', 'err')
  const done = isCoached()
    ? `${counted(count, 'התמונה נשלחה', 'תמונות נשלחו')} למאמן ✓`
    : `${counted(count, 'התמונה נשמרה', 'תמונות נשמרו')} ✓`
  // Some photos arrived and at least one failed. If two of three were stored, the toast counts two
  // and adds the reason for the rest, staying for six seconds so that both parts can be read.
  if (why) toast(`${done} · השאר לא הועלו: ${why}`, 'err', { seconds: 6 })
  else toast(done)
  // `addToAlbum` writes only to the database, so the new set shows up here through a fresh load.
  await album.load(today)
}
