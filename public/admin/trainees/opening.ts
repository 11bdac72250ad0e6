/**
 * One opening of a trainee's card, and the trainee's row, which reloads at each opening. Code that loads or saves takes
 * the card at the press and keeps it, so that a late answer can't reach another trainee's card.
 */
import type { Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { reading, together } from '../../rows/reading.ts'
import { settings } from '../../settings.ts'
import { hasRunningBuilds } from '../../shared/ai/builds.ts'
import { profileForms } from '../../shared/profile/form.ts'
import type { Profile } from '../../shared/profile/values.ts'
import { refreshSections } from '../../ui/sections.ts'
import { type Editor, hasUnsaved, watchUnsaved } from '../../ui/unsaved.ts'
import { coachList } from '../people.ts'
import { shown } from '../screen.ts'

export type Row = Tables['clients']['row']

export interface Card {
  readonly email: string
  /** False once another screen, or a new opening of this card, has replaced it. */
  isOpen(): boolean
  /** Opens a trainee's card: this one under a new address, or again after it was left. */
  open(email: string): unknown
}

let newest: Card | null = null

export const openCard = (): Card | null => (newest?.isOpen() ? newest : null)

export const traineeRow = reading(({ email }: Card) => sb.from('clients').select().eq('email', email).one())

/** The price list and the deputies of the trainee's coach, and the deputy who looks after the trainee. */
export const coachSide = reading((card: Card) => {
  const coach = traineeRow.of(card)?.coach_email ?? ''
  const deputies = sb.from('coach_deputies').select('deputy_email,note').eq('senior_email', coach)
  const pinned = sb.from('client_deputies').select('deputy_email').eq('client_email', card.email)
  return together({
    coach: sb.from('coaches').select('plan_prices').eq('email', coach).maybeOne(),
    deputies: deputies.eq('active', true),
    pinned: pinned.eq('senior_email', coach),
  })
})

export function takeCard(email: string, opening: object, open: Card['open']): Card {
  const card: Card = { email, isOpen: () => shown.opening === opening, open }
  newest = card
  void read(card)
  return card
}

const read = async (card: Card): Promise<unknown> => (await traineeRow.load(card)) && coachSide.load(card)

/** Returns the form. The trainee's row must have loaded. */
export const formOf = profileForms((card: Card) => traineeRow.of(card)!, {
  worksHere: (coach) =>
    coach === settings.adminEmail ||
    coachList().some(({ email, role }) => email === coach && role !== 'pending'),
})

/** Shows values that another part of the card has stored. Otherwise the form's next save would undo them. */
export function storedElsewhere(card: Card, change: Partial<Profile>): void {
  traineeRow.change(card, (row) => ({ ...row, ...change }))
  if (card.isOpen()) formOf(card).type(change)
}

export const profileEditor: Editor = {
  isUnsaved() {
    const card = openCard()
    return !!card && !!traineeRow.of(card) && formOf(card).isChanged()
  },
}
watchUnsaved(profileEditor)

addEventListener('beforeunload', (event) => {
  if (hasUnsaved() || hasRunningBuilds()) event.preventDefault()
})
// The page stays open for days, so load what others have stored when the owner returns to it.
document.addEventListener('visibilitychange', () => {
  const card = openCard()
  if (!card || document.hidden) return
  void read(card)
  refreshSections(card)
})
