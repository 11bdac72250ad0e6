/** Sections whose code comes right after the home screen: before it, it would only hold that up. */
import { html } from 'lit-html'
import { within } from '../device/line.ts'
import { comingCode } from '../ui/later.ts'
import type { View } from '../ui/sections.ts'
import { toast } from '../ui/toast.ts'
import type { Place } from './place.ts'

const coming = new Map<Place, ReturnType<typeof comingCode<Place>>>()

/** Stands in a list of `places.ts` for a section that is still to come. */
export function soon(id: string, bring: () => Promise<Place>): Place {
  const code = comingCode(bring)
  const stand: Place = {
    id,
    view: (): View => html`<section id=${id} class="card">${code.waiting()}</section>`,
    load: code.fetch,
    grows: true,
  }
  coming.set(stand, code)
  return stand
}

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
  places.map((place) => coming.get(place)?.found() ?? place)

/** The one with this id, before its turn. */
export async function bring(id: string): Promise<void> {
  for (const [stand, code] of coming) if (stand.id === id) await code.fetch()
}

/** One after the other, so that what he does meanwhile has the line for itself. One that hangs holds back no other. */
export async function bringAll(): Promise<void> {
  for (const code of coming.values()) await code.fetch()
}
