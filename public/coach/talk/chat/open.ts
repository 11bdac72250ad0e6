/** From anywhere in the panel to a trainee's private chat, with the caret in its field. */
import { selectSection } from '../../panel/card/select-client.ts'

export async function openPrivateChat(email: string): Promise<void> {
  if (await selectSection(email, 'chat'))
    document.querySelector<HTMLElement>('#chat textarea')?.focus({ preventScroll: true })
}
