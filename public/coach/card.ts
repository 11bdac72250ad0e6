/**
 * The card of the open trainee. An action takes the card when it starts, and keeps it: so its work stays with that
 * trainee, and a late answer can tell that the card was closed.
 */
import { onBack } from '../ui/back.ts'
import { type Editor, watchUnsaved } from '../ui/unsaved.ts'
import { isDeputyFor, panel, type Trainee, traineeOf } from './state.ts'

export interface Card {
  readonly email: string
  /** The trainee's current row in the panel's list. */
  readonly trainee: Trainee
  /** The coach is this trainee's deputy: saves become proposals, and money is hidden. */
  readonly isDeputy: boolean
  /** False once the card is closed or opened again. */
  isOpen(): boolean
}

let current: Card | null = null
const leaving = new WeakMap<Card, (() => void)[]>()
/** Called by the browser's Back button while a card, or a screen that replaces it, is open. */
let goBack: () => unknown = () => {}
let releaseBack: (() => Promise<void>) | null = null
let released: Promise<void> = Promise.resolve()

/** Returns the open card. Use it only when an action starts: work that continues keeps the card it started with. */
export function openCard(): Card {
  if (!current) throw new Error('No card is open')
  return current
}

export const cardIsOpen = (): boolean => current !== null

/** Returns the trainee's open card, which may be a later opening. So the result of long work still reaches them. */
export const openCardOf = ({ email }: Card): Card | null => (current?.email === email ? current : null)

/** Registers an editor that every card has. `isUnsaved` is asked about the open card. */
export function watchEditor(isUnsaved: (card: Card) => boolean): Editor {
  const editor = { isUnsaved: () => current !== null && isUnsaved(current) }
  watchUnsaved(editor)
  return editor
}

/** Calls `run` when the card is closed or opened again. */
export const whenLeft = (card: Card, run: () => void): void =>
  void leaving.set(card, [...(leaving.get(card) ?? []), run])

function setCurrent(card: Card | null): void {
  const before = current
  current = card
  if (before) for (const run of leaving.get(before) ?? []) run()
}

/**
 * Opens a trainee's card. Opening it again makes a new card, so that late answers to the old one are recognised. While
 * a card is open, the browser's Back button calls `back` instead of leaving the panel.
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
  setCurrent(card)
  panel.activeEmail = email
  panel.lobby = null
  panel.screen = null
  askOnBack(back)
  return card
}

/** Shows another screen in the main area. The browser's Back button leaves it as it leaves a card. */
export function showScreen(view: () => unknown, back: () => unknown): void {
  setCurrent(null)
  panel.activeEmail = null
  panel.lobby = null
  panel.screen = view
  askOnBack(back)
}

function askOnBack(back: () => unknown): void {
  goBack = back
  releaseBack ??= onBack(() => goBack())
}

/** Closes the card, or the screen that replaces it. Await it before leaving the page: it restores the history. */
export function leaveCard(): Promise<void> {
  setCurrent(null)
  panel.activeEmail = null
  panel.screen = null
  if (releaseBack) released = releaseBack()
  releaseBack = null
  return released
}
