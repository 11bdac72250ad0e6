/** The one way to refresh the list of trainees: whoever changed more of one than he got back calls `loadClients`. */
import type { Answer } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { together } from '../../../rows/reading.ts'
import { redraw } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { changeTrainee, ownTrainees, panel, team, traineeOf } from '../../state.ts'
import { loadAccount, loadClientDecorations } from './accounts.ts'
import { loadUnreadCounts } from './unread.ts'

let readAt = 0

/** Completes when the list is on screen. `early`: his own trainees were asked for already. */
export async function loadClients(early?: ReturnType<typeof ownTrainees.load>): Promise<void> {
  const isDeputy = panel.iAmDeputyOf.length > 0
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

/** For who goes on from all of them: his own and those shown to him are known, or why not. */
export const everybody = (): Promise<Answer<unknown>> =>
  together({ own: ownTrainees.answer(panel), shown: team.answer(panel) })

/** For how long the list is taken as it was read. */
const FRESH = 5 * 60_000
export const listIsOld = (): boolean => Date.now() - readAt > FRESH

/**
 * After work on one trainee's card only he is read again: hundreds of others have not changed within minutes.
 * Whatever is odd about the answer is for the whole list to tell.
 */
export async function refreshClients(email: string | null): Promise<void> {
  const known = email && traineeOf(email)
  if (!known || panel.clientsLoadError || listIsOld()) return loadClients()
  const { data } = await sb.from('clients').select().eq('email', email).maybeOne()
  if (data?.coach_email !== known.coach_email) return loadClients()
  changeTrainee(email, data)
  await loadAccount(email)
}
