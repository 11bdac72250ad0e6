/**
 * Remembers what the coach paid for AI results that aren't saved yet. The charge becomes final when the result is saved
 * or its card is closed. If the page closes first, the credits are refunded at the next start.
 */
import { type Charge, closeCharge, idsOf } from '../shared/credits/wallet.ts'
import { recordOf } from '../ui/sections.ts'
import { type Card, whenLeft } from './card.ts'

type Kind = 'plan' | 'menu'

const waitingOn = recordOf((_card: Card): Record<Kind, Charge[]> => ({ plan: [], menu: [] }))

export function payWhenStored(card: Card, kind: Kind, charge: Charge | undefined): void {
  if (charge) waitingOn(card)[kind].push(charge)
  whenLeft(card, () => resultIsStored(card, kind))
}

export const chargesOf = (card: Card, kind: Kind): number[] | undefined => idsOf(waitingOn(card)[kind])

export function resultIsStored(card: Card, kind: Kind): void {
  for (const charge of waitingOn(card)[kind].splice(0)) void closeCharge(charge)
}
