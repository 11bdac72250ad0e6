/**
 * One opening of a trainee's card, and his row, which is read anew for each. Whoever loads or saves for him takes the card
 * at the press and keeps it, so a late answer reaches nobody else.
 */
import type { Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { reading, together } from '../../rows/reading.ts'
import { runsBuilds } from '../../shared/ai/builds.ts'
import { followRow, isChanged, newForm, type ProfileForm, type } from '../../shared/profile/form.ts'
import type { Profile } from '../../shared/profile/values.ts'
import { recordOf } from '../../ui/sections.ts'
import { type Editor, hasUnsaved, watchUnsaved } from '../../ui/unsaved.ts'
import { shown } from '../screen.ts'

export type Row = Tables['clients']['row']

export interface Card {
  readonly email: string
  /** False once another screen, or another opening of him, took its place. */
  isOpen(): boolean
  /** Opens somebody's card: his own under a new address, or again after it was left. */
  open(email: string): unknown
}

let newest: Card | null = null

export const openCard = (): Card | null => (newest?.isOpen() ? newest : null)

export const rows = reading(({ email }: Card) => sb.from('clients').select().eq('email', email).one())

/** The price list of the trainee's coach, his deputies, and which of them looks after the trainee. */
export const coachSide = reading((card: Card) => {
  const coach = rows.of(card)?.coach_email ?? ''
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

const read = async (card: Card): Promise<unknown> => (await rows.load(card)) && coachSide.load(card)

/** Typed under his former address, and refused under the new one: it waits in the form there. */
const leftOver = new Map<string, Partial<Profile>>()
export const keepTyped = (email: string, typed: Partial<Profile>): void => void leftOver.set(email, typed)

const formFor = recordOf((card: Card): ProfileForm => {
  const form = newForm(rows.of(card)!)
  form.typed = { ...form.typed, ...leftOver.get(card.email) }
  leftOver.delete(card.email)
  return form
})

/** Once his row is read: his form, up to date with it. What was typed stays. */
export function formOf(card: Card): ProfileForm {
  const form = formFor(card)
  followRow(form, rows.of(card)!)
  return form
}

/** Another part of the card has stored these. The form shows them, or its next save would take them back. */
export function storedElsewhere(card: Card, change: Partial<Profile>): void {
  rows.change(card, (row) => ({ ...row, ...change }))
  if (card.isOpen()) type(formOf(card), change)
}

export const profileEditor: Editor = {
  isUnsaved() {
    const card = openCard()
    return !!card && !!rows.of(card) && isChanged(formOf(card))
  },
}
watchUnsaved(profileEditor)

addEventListener('beforeunload', (event) => {
  if (hasUnsaved() || runsBuilds()) event.preventDefault()
})
// The page stays open for days: what others have stored since shows when he comes back.
document.addEventListener('visibilitychange', () => {
  const card = openCard()
  if (card && !document.hidden) void read(card)
})
