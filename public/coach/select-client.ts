/** Opens and closes trainees' cards. Before a card closes, it asks about unsaved changes. */
import { ask } from '../ui/ask.ts'
import { redraw, untilShown } from '../ui/draw.ts'
import { jumpTo } from '../ui/fold.ts'
import { withLocked } from '../ui/lock.ts'
import { refreshSections } from '../ui/sections.ts'
import { flushEditors, hasUnsaved, waitsForItsButton } from '../ui/unsaved.ts'
import { trackActivity, watchRapidAccess } from './activity.ts'
import { type Card, cardIsOpen, leaveCard, openCard, takeCard } from './card.ts'
import { goHome, noteLobbyScroll } from './go-home.ts'
import { rememberOpenClient } from './last-open.ts'
import { panel, traineeOf } from './state.ts'
import { refreshTrainee } from './trainees.ts'

let clicks = 0

/** Opens a trainee's card, unless the coach stays with unsaved changes. Of two quick clicks, only the last counts. */
export async function selectClient(email: string): Promise<void> {
  const click = ++clicks
  if (!traineeOf(email) || !(await mayLeaveCard()) || click !== clicks) return
  showTrainee(email)
  void refreshTrainee(email)
}

/** Opens a trainee's card at one of its sections. Returns null if the coach stays with unsaved changes. */
export async function selectSection(email: string, section: string): Promise<Card | null> {
  if (panel.activeEmail === email) refreshSections(openCard())
  else await selectClient(email)
  if (panel.activeEmail !== email) return null
  const card = openCard()
  if (!(await sectionIsThere(card, section))) return null
  jumpTo(section)
  return card
}

/** Waits until the section is on the page. On a slow connection, the card's code or data may still be loading. */
export const sectionIsThere = async (card: Card, id: string): Promise<boolean> =>
  !!(await untilShown(() => !card.isOpen() || document.getElementById(id), 30)) && card.isOpen()

/** Opens the trainee's card without asking about the one that is open now. */
export function showTrainee(email: string): void {
  const trainee = traineeOf(email)
  if (!trainee) return
  noteLobbyScroll()
  takeCard(trainee, leaveByBack)
  rememberOpenClient(email)
  trackActivity('view_client', { client: email })
  watchRapidAccess()
  redraw()
  scrollTo({ top: 0, behavior: 'instant' })
}

/** Closes the card and shows the lobby. Returns false if the coach stays with unsaved changes. */
export const closeCard = async (): Promise<boolean> => (await mayLeaveCard()) && closeCardAndGoHome()

/** For the browser's Back button, which is easily pressed by mistake: always asks before it closes a card. */
const leaveByBack = async (): Promise<boolean> =>
  (await isSureToLeave()) && (await restIsSaved()) && closeCardAndGoHome()

async function closeCardAndGoHome(): Promise<true> {
  goHome()
  await leaveCard()
  return true
}

/** Asks about changes that only a button saves, and saves the others. Returns true if the card may close. */
export async function mayLeaveCard(): Promise<boolean> {
  if (!cardIsOpen()) return true
  return (!waitsForItsButton() || (await isSureToLeave())) && restIsSaved()
}

function isSureToLeave(): Promise<boolean> {
  const leave = 'לצאת מכרטיס המתאמן?'
  const danger = hasUnsaved()
  return ask(danger ? `יש עריכה שטרם נשמרה. ${leave}` : leave, { yes: 'יציאה', no: 'הישאר', danger })
}

/** Saves the pending changes of editors that save by themselves. If that fails, asks whether to leave without them. */
export async function restIsSaved(): Promise<boolean> {
  if (!cardIsOpen() || !hasUnsaved() || (await withCardLocked(flushEditors))) return true
  return ask('השינויים האחרונים לא נשמרו\nהם יאבדו אם תצא עכשיו.', {
    yes: 'צא בלי לשמור',
    no: 'הישאר',
    danger: true,
  })
}

/** Disables the card while `work` runs, because the card is about to close or its trainee is getting a new address. */
export const withCardLocked = <T>(work: () => Promise<T>): Promise<T> =>
  withLocked(document.getElementById('card'), work)
