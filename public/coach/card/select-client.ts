/** Opens a trainee's card, and closes it. */
import { ask } from '../../ui/ask.ts'
import { caRapidCheck, caTrack } from '../activity/activity.ts'
import { goHome } from '../chrome/home.ts'
import { showCard } from '../chrome/main-area.ts'
import { flushNutriSave, hasUnsavedNutrition } from '../menu/section.ts'
import { rememberOpenClient } from '../start/last-open.ts'
import { traineeOf } from '../state.ts'
import { closeMobileSidebar, renderSidebar } from '../trainees/sidebar.ts'
import { markChatSeen } from '../trainees/unread.ts'
import { cardIsOpen, leaveCard, openCard, takeCard } from './card.ts'
import { withCardLocked } from './lock.ts'
import { readDocuments } from './reading.ts'
import { renderMain } from './render-main.ts'
import { sections } from './sections.ts'

let clicks = 0

/** Completes when the whole card is on screen. Of two quick clicks, the last one counts. */
export async function selectClient(email: string): Promise<void> {
  const click = ++clicks
  if (traineeOf(email) && (await mayLeaveCard()) && click === clicks) await showTrainee(email)
}

/** Opens him without asking about the card that is open now. */
export async function showTrainee(email: string): Promise<void> {
  const trainee = traineeOf(email)
  if (!trainee) return
  const card = takeCard(trainee, leaveByBack)
  rememberOpenClient(email)
  caTrack('view_client', { client: email })
  caRapidCheck()
  markChatSeen(email)
  renderSidebar()
  closeMobileSidebar()

  const reading = readDocuments(card)
  renderMain()
  showCard()
  if (await reading) renderMain()
}

/** Back to the lobby, unless the coach stays with what is not saved: then false. */
export const closeCard = async (): Promise<boolean> => (await mayLeaveCard()) && leave()

/** Back is pressed by mistake too easily to close a card without asking. */
const leaveByBack = async (): Promise<boolean> => (await isSureToLeave()) && (await menuIsSaved()) && leave()

async function leave(): Promise<true> {
  goHome()
  await leaveCard()
  return true
}

/** Asks about what only a button saves, and saves the rest. Without an open card, yes. */
export async function mayLeaveCard(): Promise<boolean> {
  if (!cardIsOpen()) return true
  const isSure = !hasUnsaved() || (await isSureToLeave())
  return isSure && menuIsSaved()
}

/** The menu saves itself. What is saved by a button would be lost. */
const hasUnsaved = () => sections().some((section) => section.isUnsaved?.())

function isSureToLeave(): Promise<boolean> {
  const leave = 'לצאת מכרטיס המתאמן?'
  return ask(hasUnsaved() || hasUnsavedNutrition() ? `יש עריכה שטרם נשמרה. ${leave}` : leave, {
    yes: 'יציאה',
    no: 'הישאר',
  })
}

/** Saves what is pending in the open trainee's menu, before another takes his place. */
export async function menuIsSaved(): Promise<boolean> {
  if (!cardIsOpen() || !hasUnsavedNutrition()) return true
  const { isDeputy } = openCard()
  // A deputy's menu goes to his senior as a proposal, when he says so: there is nothing to save on the way out.
  if ((await withCardLocked(flushNutriSave)) || isDeputy) return true
  return ask('התפריט לא נשמר\nהשינויים האחרונים בתפריט יאבדו אם תצא עכשיו.', {
    yes: 'צא בלי לשמור',
    no: 'הישאר',
    danger: true,
  })
}
