/**
 * The open trainee's card. Whoever loads or saves for a trainee takes the card at the click and keeps it:
 * the address stays with the work, and a late answer can tell that its card was left.
 */
import { onBack } from '../ui/back.ts'
import { isDeputyFor, panel, type Trainee, traineeOf } from './state.ts'

export interface Card {
  readonly email: string
  /** His row in the panel's list, as it stands now. */
  readonly trainee: Trainee
  /** Seen as a deputy: saves become proposals, and money stays hidden. */
  readonly isDeputy: boolean
  /** False once another opening, or the lobby, took its place. */
  isOpen(): boolean
}

let current: Card | null = null
const leaving = new WeakMap<Card, (() => void)[]>()
/** What the browser's Back asks while a card, or a place of its own, is open. */
let goBack: () => unknown = () => {}
let releaseBack: (() => Promise<void>) | null = null
let released: Promise<void> = Promise.resolve()

/** The card that is open now. Only for what a click begins; work that goes on keeps the card it began with. */
export function openCard(): Card {
  if (!current) throw new Error('No card is open')
  return current
}

export const cardIsOpen = (): boolean => current !== null

/**
 * The open card of the same trainee: this one, or a later opening of it. Null: he was left. So what was long in the
 * making still reaches whom it was made for.
 */
export const openCardOf = ({ email }: Card): Card | null => (current?.email === email ? current : null)

/** Runs once another opening, or the lobby, takes the card's place. */
export const whenLeft = (card: Card, run: () => void): void =>
  void leaving.set(card, [...(leaving.get(card) ?? []), run])

function put(card: Card | null): void {
  const before = current
  current = card
  if (before) for (const run of leaving.get(before) ?? []) run()
}

/**
 * Makes a trainee the open one. Opening him again makes a new card: answers meant for the old one are late.
 * While any card is open, the browser's Back asks `back` instead of leaving the panel.
 */
export function takeCard(trainee: Trainee, back: () => unknown): Card {
  const { email } = trainee
  const card: Card = {
    email,
    get trainee() {
      return traineeOf(email) ?? trainee
    },
    isDeputy: isDeputyFor(email),
    isOpen: () => current === card,
  }
  put(card)
  panel.activeEmail = email
  panel.lobby = null
  panel.place = null
  askOnBack(back)
  return card
}

/** Gives the main area to a screen of its own, which the browser's Back leaves as it leaves a card. */
export function takePlace(view: () => unknown, back: () => unknown): void {
  put(null)
  panel.activeEmail = null
  panel.lobby = null
  panel.place = view
  askOnBack(back)
}

function askOnBack(back: () => unknown): void {
  goBack = back
  releaseBack ??= onBack(() => goBack())
}

/** Also the place that stands for one. Completes when the browser's history is in order again: go to another page only then. */
export function leaveCard(): Promise<void> {
  put(null)
  panel.activeEmail = null
  panel.place = null
  if (releaseBack) released = releaseBack()
  releaseBack = null
  return released
}
