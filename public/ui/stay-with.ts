/**
 * Leads to a part of the page, and stays with it while the page around it still comes: it may not even be there yet.
 * Whoever moves by himself meanwhile is let go.
 */
import { whenPageGrows } from './when-page-grows.ts'

const MOVES = ['pointerdown', 'wheel', 'keydown']

/** So long the page may take to come to rest. */
const REST = 2000

let stay = new AbortController()

/** `id`: of the element. `reads`: what makes the page grow once it has come. */
export async function stayWith(id: string, reads?: PromiseLike<unknown>): Promise<void> {
  stay.abort()
  const mine = new AbortController()
  stay = mine
  const { signal } = mine
  const lead = () => document.getElementById(id)?.scrollIntoView()
  for (const move of MOVES)
    addEventListener(move, () => mine.abort(), { signal, capture: true, passive: true })
  lead()
  signal.addEventListener('abort', whenPageGrows(lead))
  await reads
  setTimeout(() => mine.abort(), REST)
}
