/** Opens a trainee's card, and closes it. */
import { ask } from '../../../ui/ask.ts'
import { redraw, untilShown } from '../../../ui/draw.ts'
import { jumpTo } from '../../../ui/fold.ts'
import { readAnew } from '../../../ui/sections.ts'
import { flushEditors, hasUnsaved, waitsForItsButton } from '../../../ui/unsaved.ts'
import { type Card, cardIsOpen, leaveCard, openCard, takeCard } from '../../card.ts'
import { rememberOpenClient } from '../../last-open.ts'
import { panel, traineeOf } from '../../state.ts'
import { caRapidCheck, caTrack } from '../activity/activity.ts'
import { goHome, noteLobbyScroll } from './home.ts'
import { withCardLocked } from './lock.ts'

let clicks = 0

/** Of two quick clicks, the last one counts. */
export async function selectClient(email: string): Promise<void> {
  const click = ++clicks
  if (traineeOf(email) && (await mayLeaveCard()) && click === clicks) showTrainee(email)
}

/** Opens him at one of his card's sections. Null when the coach stays with what is not saved. */
export async function selectSection(email: string, section: string): Promise<Card | null> {
  if (panel.activeEmail === email) readAnew(openCard())
  else await selectClient(email)
  if (panel.activeEmail !== email) return null
  const card = openCard()
  if (!(await sectionIsThere(card, section))) return null
  jumpTo(section)
  return card
}

/** On a slow line the card's code, or what could still move the section, is on its way. */
export const sectionIsThere = async (card: Card, id: string): Promise<boolean> =>
  !!(await untilShown(() => !card.isOpen() || document.getElementById(id), 30)) && card.isOpen()

/** Opens him without asking about the card that is open now. */
export function showTrainee(email: string): void {
  const trainee = traineeOf(email)
  if (!trainee) return
  noteLobbyScroll()
  takeCard(trainee, leaveByBack)
  rememberOpenClient(email)
  caTrack('view_client', { client: email })
  caRapidCheck()
  redraw()
  scrollTo({ top: 0, behavior: 'instant' })
}

/** Back to the lobby, unless the coach stays with what is not saved: then false. */
export const closeCard = async (): Promise<boolean> => (await mayLeaveCard()) && leave()

/** Back is pressed by mistake too easily to close a card without asking. */
const leaveByBack = async (): Promise<boolean> => (await isSureToLeave()) && (await restIsSaved()) && leave()

async function leave(): Promise<true> {
  goHome()
  await leaveCard()
  return true
}

/** Asks about what only a button saves, and saves the rest. Without an open card, yes. */
export async function mayLeaveCard(): Promise<boolean> {
  if (!cardIsOpen()) return true
  return (!waitsForItsButton() || (await isSureToLeave())) && restIsSaved()
}

function isSureToLeave(): Promise<boolean> {
  const leave = 'לצאת מכרטיס המתאמן?'
  const danger = hasUnsaved()
  return ask(danger ? `יש עריכה שטרם נשמרה. ${leave}` : leave, { yes: 'יציאה', no: 'הישאר', danger })
}

/** Saves what its editors save by themselves, before another trainee takes this one's place. */
export async function restIsSaved(): Promise<boolean> {
  if (!cardIsOpen() || !hasUnsaved() || (await withCardLocked(flushEditors))) return true
  return ask('השינויים האחרונים לא נשמרו\nהם יאבדו אם תצא עכשיו.', {
    yes: 'צא בלי לשמור',
    no: 'הישאר',
    danger: true,
  })
}
