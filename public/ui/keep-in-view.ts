/**
 * Scrolls to an element and keeps it in view while the page around it is still loading. The element itself may not
 * exist yet. Stops as soon as the user scrolls, taps or types.
 */
import { whenPageGrows } from './when-page-grows.ts'

const MOVES = ['pointerdown', 'wheel', 'keydown']

/** How long the page may keep growing after `reads` has finished, in ms. */
const REST = 2000

let stay = new AbortController()

/** `id` is the element's id. `reads` is a load whose result will make the page grow. */
export async function keepInView(id: string, reads?: PromiseLike<unknown>): Promise<void> {
  stay.abort()
  const current = new AbortController()
  stay = current
  const { signal } = current
  const scroll = () => document.getElementById(id)?.scrollIntoView()
  for (const move of MOVES)
    addEventListener(move, () => current.abort(), { signal, capture: true, passive: true })
  scroll()
  signal.addEventListener('abort', whenPageGrows(scroll))
  await reads
  setTimeout(() => current.abort(), REST)
}
