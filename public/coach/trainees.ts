/** Loads the list of trainees. Call `loadClients` after a change whose answer doesn't contain all that changed. */
import type { Answer } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { together } from '../rows/reading.ts'
import { redraw } from '../ui/draw.ts'
import { toast } from '../ui/toast.ts'
import { loadAccount, loadClientDecorations } from './accounts.ts'
import { changeTrainee, ownTrainees, panel, team, traineeOf } from './state.ts'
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
 * Reloads only this trainee's row, because hundreds of others rarely change within minutes. If the list is old, or after
 * an unexpected answer, reloads all of it, which also reports errors. Returns true if the one row was enough.
 */
export async function refreshTrainee(email: string | null): Promise<boolean> {
  const known = email ? traineeOf(email) : undefined
  if (known && !panel.clientsLoadError && !listIsOld()) {
    const { data } = await sb.from('clients').select().eq('email', known.email).maybeOne()
    if (data?.coach_email === known.coach_email) {
      // If the row was saved or reloaded in the meantime, this answer may be older.
      if (traineeOf(known.email) === known) changeTrainee(known.email, data)
      return true
    }
  }
  await loadClients()
  return false
}

/** Call after a trainee's card closes: their package and debt may have changed too. */
export async function refreshClients(email: string | null): Promise<void> {
  if ((await refreshTrainee(email)) && email) await loadAccount(email)
}
