/**
 * A build whose result waits on a card for its button. It is paid for once that is stored, or given up with the card.
 * Where the page ends before, the coach has his credits back at its next start.
 */
import { recordOf } from '../ui/sections.ts'
import { type Card, whenLeft } from './card.ts'

type Kind = 'plan' | 'menu'

const waitingOn = recordOf((_card: Card): Record<Kind, (() => void)[]> => ({ plan: [], menu: [] }))

export function payWhenStored(card: Card, kind: Kind, close: () => void): void {
  waitingOn(card)[kind].push(close)
  whenLeft(card, () => resultIsStored(card, kind))
}

export function resultIsStored(card: Card, kind: Kind): void {
  for (const close of waitingOn(card)[kind].splice(0)) close()
}
