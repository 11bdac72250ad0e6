/** From anywhere in the panel to a trainee's private chat, with the caret in its field. */
import { jumpTo } from '../../../ui/fold.ts'
import { selectClient } from '../../panel/card/select-client.ts'
import { panel } from '../../state.ts'

/** The card is drawn by then. */
const DRAWN = 60

export async function openPrivateChat(email: string): Promise<void> {
  if (panel.activeEmail !== email) await selectClient(email)
  if (panel.activeEmail !== email) return // he stays with what is not saved
  await new Promise((done) => setTimeout(done, DRAWN))
  jumpTo('chat')
  document.querySelector<HTMLElement>('#chat textarea')?.focus({ preventScroll: true })
}
