/** Opens a trainee's private chat from anywhere in the panel, and puts the cursor in its text field. */
import { selectSection } from '../../select-client.ts'

export async function openPrivateChat(email: string): Promise<void> {
  if (await selectSection(email, 'chat'))
    document.querySelector<HTMLElement>('#chat textarea')?.focus({ preventScroll: true })
}
