/** Photos of a body, each behind a link of its own. */
import { html } from 'lit-html'
import { sb } from '../../backend.ts'
import { draw } from '../../ui/draw.ts'
import './photos.css'

const LINK_SECONDS = 3600

/**
 * Fills a place of the class `photos`. Bodies are private: a photo opens only through a link of its own, and only
 * for a while.
 */
export async function showPhotos(place: Element, paths: readonly string[]): Promise<void> {
  const bucket = sb.storage('body-photos')
  const answers = await Promise.all(paths.map((path) => bucket.signedLink(path, LINK_SECONDS)))
  const links = answers.flatMap(({ data }) => data ?? [])
  draw(
    place,
    links.length
      ? links.map(
          (link, index) => html`
            <a href=${link} target="_blank" rel="noopener"><img src=${link} alt=${`תמונה ${index + 1}`} loading="lazy"></a>`,
        )
      : html`<p class="quiet">התמונות אינן זמינות</p>`,
  )
}
