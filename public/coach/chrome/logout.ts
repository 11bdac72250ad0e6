/** Signing out. */
import { sb } from '../../backend.ts'
import { closeCard } from '../card/select-client.ts'
import { panel } from '../state.ts'

/** The open card is left first, with what is pending in it: afterwards nothing could be saved any more. */
export async function logout(): Promise<void> {
  if (panel.activeEmail && !(await closeCard())) return
  await sb.auth.signOut()
  location.replace('/login/')
}
