/** Sections whose code comes right after the home screen: before it, it would only hold that up. */
import { html } from 'lit-html'
import { whenLineIsBack, within } from '../device/line.ts'
import { changed } from '../ui/draw.ts'
import { loadFailed, loading } from '../ui/loading.ts'
import type { View } from '../ui/sections.ts'
import { toast } from '../ui/toast.ts'
import type { Place } from './place.ts'

interface Coming {
  bring(): Promise<Place>
  place?: Place
  failed?: boolean
}

const coming = new Map<Place, Coming>()

/** Stands in a list of `places.ts` for a section that is still to come. */
export function soon(id: string, bring: () => Promise<Place>): Place {
  const awaited: Coming = { bring }
  const view = (): View => html`
    <section id=${id} class="card">
      ${awaited.failed ? missing(awaited) : loading()}
    </section>`
  const stand: Place = { id, view, load: () => fetch(awaited) }
  coming.set(stand, awaited)
  return stand
}

/** A page that was open while the system was renewed asks for files that are gone: a new one finds them. */
const missing = (awaited: Coming): unknown =>
  loadFailed(() => (navigator.onLine ? location.reload() : fetch(awaited)), 'החלק הזה לא נטען')

/** In seconds. */
const PATIENCE = 30

/** A press on a way to what opens above the page: its code comes with the first press, and needs a line for that. */
export const opens =
  (bring: () => Promise<() => unknown>, missing = 'אין חיבור לשרת') =>
  async (): Promise<void> => {
    const open = await within(PATIENCE, bring()).catch(() => null)
    if (open) open()
    else toast(missing, 'err', { seconds: 4 })
  }

/** Each as far as it has come. */
export const arrived = (places: readonly Place[]): Place[] =>
  places.map((place) => coming.get(place)?.place ?? place)

/** The one with this id, before its turn. */
export async function bring(id: string): Promise<void> {
  for (const [stand, awaited] of coming) if (stand.id === id) await fetch(awaited)
}

/** One after the other, so that what he does meanwhile has the line for itself. */
export async function bringAll(): Promise<void> {
  for (const awaited of coming.values()) await fetch(awaited)
}

/** One that hangs holds back no other. It may still come. */
async function fetch(awaited: Coming): Promise<void> {
  if (awaited.place) return
  const arriving = awaited.bring().then(
    (place) => {
      awaited.place = place
      changed()
      return true
    },
    () => false,
  )
  awaited.failed = !(await within(PATIENCE, arriving))
  if (awaited.failed) whenLineIsBack(() => fetch(awaited))
  changed()
}
