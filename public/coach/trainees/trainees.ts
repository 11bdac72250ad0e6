/**
 * The list of trainees, and the one way to refresh it: whoever changed a trainee's row calls `loadClients`,
 * which draws the sidebar and the lobby anew.
 */
import type { Failure } from '../../../backend/client/client.ts'
import { debtBalances } from '../../../domain/prices.ts'
import { sb } from '../../backend.ts'
import { toast } from '../../ui/toast.ts'
import { drawLobby, renderLobby } from '../lobby/lobby.ts'
import { panel, type Trainee } from '../state.ts'
import { byClientName } from './order.ts'
import { renderSidebar } from './sidebar.ts'
import { loadUnreadCounts, setupGlobalMsgRealtime } from './unread.ts'

let asked = 0
let shown = 0

/** Completes when the list is on screen. A failed load keeps the trainees that are known. */
export async function loadClients(): Promise<void> {
  const turn = ++asked
  const { data, error } = await myTrainees()
  if (turn < shown) return // a later question was answered already
  shown = turn
  panel.clientsLoadError = error
  if (error) {
    renderSidebar()
    drawLobby()
    toast(`רשימת המתאמנים לא נטענה: ${error.code || error.message}`, 'err')
    return
  }
  panel.clients = data
  if (!data.length) {
    panel.clientPackageMap.clear()
    panel.clientDebtMap.clear()
  }
  renderSidebar()
  void renderLobby()
  void loadUnreadCounts()
  setupGlobalMsgRealtime()
  if (data.length) void loadClientDecorations()
}

/** His own trainees, and those whom seniors exposed to him, in the order of the list. */
async function myTrainees(): Promise<{ data: Trainee[]; error: null } | { data: null; error: Failure }> {
  const [own, exposed] = await Promise.all([
    sb.from('clients').select().eq('coach_email', panel.coachEmail).order('created_at'),
    panel.myAssignedClients.length
      ? sb.from('clients').select().in('email', panel.myAssignedClients).order('created_at')
      : { data: [], error: null },
  ])
  if (own.error) return own
  // Without the exposed ones a deputy would take a failed load for an empty list.
  if (exposed.error && !own.data.length) return exposed
  const known = new Set(own.data.map(({ email }) => email))
  const others = (exposed.data ?? []).filter(({ email }) => !known.has(email))
  const all: Trainee[] = [...own.data, ...others.map((trainee) => ({ ...trainee, _deputy: true as const }))]
  return { data: all.sort(byClientName), error: null }
}

/** Packages and debts come after the list is on screen. What can't be read leaves what was known. */
async function loadClientDecorations(): Promise<void> {
  const emails = panel.clients.map(({ email }) => email)
  const [packages, debts] = await Promise.all([
    sb
      .from('client_packages')
      .select()
      .eq('coach_email', panel.coachEmail)
      .in('client_email', emails)
      .order('created_at'), // of a trainee's packages the last one stays
    sb
      .from('client_debt_transactions')
      .select('client_email,type,amount')
      .eq('coach_email', panel.coachEmail)
      .eq('status', 'approved')
      .in('client_email', emails),
  ])
  if (packages.data)
    panel.clientPackageMap = new Map(packages.data.map((bought) => [bought.client_email, bought]))
  if (debts.data) panel.clientDebtMap = debtBalances(debts.data)
  panel.moneyIsKnown ||= !packages.error && !debts.error
  renderSidebar()
  drawLobby()
}
