/** Shows a trainee's private body photos. */
import { html } from 'lit-html'
import { sb } from '../../backend.ts'
import { draw } from '../../ui/draw.ts'
import './photos.css'

const LINK_SECONDS = 3600

/**
 * Renders the photos into an element of the class `photos`. They are private, so each needs a signed link, which expires
 * after `LINK_SECONDS`.
 */
export async function showPhotos(container: Element, paths: readonly string[]): Promise<void> {
  const bucket = sb.storage('body-photos')
  const answers = await Promise.all(paths.map((path) => bucket.signedLink(path, LINK_SECONDS)))
  const links = answers.flatMap(({ data }) => data ?? [])
  draw(
    container,
    links.length
      ? links.map(
          (link, index) => html`
            <a href=${link} target="_blank" rel="noopener"><img src=${link} alt=${`תמונה ${index + 1}`} loading="lazy"></a>`,
        )
      : html`<p class="quiet">התמונות אינן זמינות</p>`,
  )
}
