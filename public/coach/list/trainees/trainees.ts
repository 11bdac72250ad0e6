/** Loads the list of trainees. Call `loadClients` after a change whose answer doesn't contain all that changed. */
import type { Answer } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { together } from '../../../rows/reading.ts'
import { redraw } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { changeTrainee, ownTrainees, panel, team, traineeOf } from '../../state.ts'
import { loadAccount, loadClientDecorations } from './accounts.ts'
import { loadUnreadCounts } from './unread.ts'

let readAt = 0

/** Resolves when the list is on screen. `early`: the request for the coach's own trainees, if it was already sent. */
export async function loadClients(early?: ReturnType<typeof ownTrainees.load>): Promise<void> {
  const isDeputy = panel.seniorCoaches.length > 0
  await Promise.all([
    early ? early.then(() => ownTrainees.answer(panel)) : ownTrainees.load(panel),
    isDeputy && team.load(panel),
  ])
  redraw()
  const error = panel.clientsLoadError
  if (error) toast(`רשימת המתאמנים לא נטענה: ${error.code || error.message}`, 'err')
  else readAt = Date.now()
  loadUnreadCounts()
  void loadClientDecorations()
}

/** For actions that need all trainees: waits until the coach's own and those shown to them as a deputy have loaded. */
export const loadAllTrainees = (): Promise<Answer<unknown>> =>
  together({ own: ownTrainees.answer(panel), shown: team.answer(panel) })

/** How long the list counts as current, in ms. */
const FRESH = 5 * 60_000
export const listIsOld = (): boolean => Date.now() - readAt > FRESH

/**
 * Call after a trainee's card closes. Reloads only that trainee, because hundreds of others rarely change within
 * minutes. After an unexpected answer, reloads the whole list, which also reports errors.
 */
export async function refreshClients(email: string | null): Promise<void> {
  const known = email && traineeOf(email)
  if (!known || panel.clientsLoadError || listIsOld()) return loadClients()
  const { data } = await sb.from('clients').select().eq('email', email).maybeOne()
  if (data?.coach_email !== known.coach_email) return loadClients()
  changeTrainee(email, data)
  await loadAccount(email)
}
