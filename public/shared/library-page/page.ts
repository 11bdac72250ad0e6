/**
 * The shared frame of two pages, the food library and the exercise library. They are open to all signed-in users, from
 * the trainee's app or, with `?from=coach`, from the coach's panel.
 */
import { html, type TemplateResult } from 'lit-html'
import type { Session } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { mark } from '../../brand/mark.ts'
import { within } from '../../device/connection.ts'
import { registerServiceWorker } from '../../device/service-worker.ts'
import { goToSignIn, signOut } from '../../session/sign-out.ts'
import { watchSession } from '../../session/watch.ts'
import { press } from '../../ui/button.ts'
import { draw, drawnBy } from '../../ui/draw.ts'
import { hideLoader } from '../../ui/loading.ts'
import './page.css'

/** Number of rows that fill the largest screen. */
export const SHOWN_FIRST = 40

interface LibraryPage {
  /** Second word of the heading. */
  name: string
  subtitle: string
  content(): unknown
  /** Loads the page's data. The loading screen stays until it is done. */
  load(): Promise<unknown>
  /** Seconds to wait for a session before the visitor is sent to the sign-in page. */
  patience: number
}

export async function openLibrary(page: LibraryPage): Promise<void> {
  const session = await within(page.patience, signedInSession())
  if (!session) return goToSignIn()
  watchSession(() => session.email)
  drawnBy(() => draw('page', view(page)))
  void freshWorker()
  await page.load()
  hideLoader()
}

const signedInSession = (): Promise<Session> =>
  new Promise((found) => sb.auth.onChange((_event, session) => session && found(session)))

async function freshWorker(): Promise<void> {
  await registerServiceWorker()
  const worker = await navigator.serviceWorker?.getRegistration()
  await worker?.update().catch((error) => console.warn('Service worker not updated:', error))
}

const view = ({ name, subtitle, content }: LibraryPage): TemplateResult => html`
  <main class="page library-page">
    <header class="row">
      ${initials}
      ${back}
      <button type="button" class="button bare" @click=${press(() => signOut())}>יציאה</button>
    </header>
    <div>
      <h1>מאגר <span class="tone accent">${name}</span></h1>
      <p class="quiet">${subtitle} <small>· v3</small></p>
    </div>
    ${content()}
  </main>`

/** Says how many entries the search has found. `many` names them, as in "70 תרגילים". */
export const shownCount = (shown: number, all: number, many: string): TemplateResult => html`
  <p class="quiet" role="status">${shown === 1 ? html`מוצג <b>אחד</b>` : html`מוצגים <b>${shown}</b>`} מתוך ${all} ${many}</p>`

const initials = mark()
const back = new URLSearchParams(location.search).getAll('from').includes('coach')
  ? html`<a class="button" href="/coach/">✕ סגור</a>`
  : html`<a class="button bare" href="/dashboard/">← אזור אישי</a>`
