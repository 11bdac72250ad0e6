/**
 * The list of trainees, and the one way to refresh it: whoever changed more of a trainee than he got back calls
 * `loadClients`.
 */
import type { Failure } from '../../../../backend/client/client.ts'
import { debtBalances } from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { isPassing } from '../../../session/once.ts'
import { byClientName } from '../../../shared/profile/order.ts'
import { changed, redraw } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { changeTrainee, panel, type Trainee, traineeOf } from '../../state.ts'
import { loadUnreadCounts, setupGlobalMsgRealtime } from './unread.ts'

let asked = 0
let shown = 0
let readAt = 0

/**
 * Completes when the list is on screen. A failed load keeps the trainees that are known. `deputies`: what still
 * reads whom seniors exposed to him; his own trainees don't wait for it. `early`: his own were asked for already.
 */
export async function loadClients(deputies?: Promise<unknown>, early?: OwnTrainees): Promise<void> {
  const turn = ++asked
  const { data, error } = await myTrainees(deputies, early)
  if (turn < shown) return // a later question was answered already
  shown = turn
  panel.clientsLoadError = error
  if (data) {
    panel.clients = data
    panel.clientsRead = 'loaded'
    readAt = Date.now()
  }
  redraw()
  if (error && isPassing(error)) whenLineIsBack(readAgain)
  if (error) toast(`רשימת המתאמנים לא נטענה: ${error.code || error.message}`, 'err')
  if (!data) return
  void loadUnreadCounts()
  setupGlobalMsgRealtime()
  money = loadClientDecorations()
  listExposed()
}

/** Whom seniors exposed to him when the list was read the last time. */
let listed: readonly string[] = []

/** Those who became known after the list was asked for join it. */
export function listExposed(): void {
  if (panel.clientsRead === 'loaded' && String(listed) !== String(panel.myAssignedClients)) void loadClients()
}

let money: Promise<unknown> = Promise.resolve()
/** When packages and debts were read with the list, or could not be. */
export const moneyIsRead = (): Promise<unknown> => money

const readAgain = () => loadClients()

type OwnTrainees = ReturnType<typeof ownTrainees>

export const ownTrainees = () =>
  sb.from('clients').select().eq('coach_email', panel.coachEmail).order('created_at').then()

/** His own trainees, and those whom seniors exposed to him, in the order of the list. An error beside them: some are missing. */
async function myTrainees(
  deputies?: Promise<unknown>,
  early?: OwnTrainees,
): Promise<{ data: Trainee[] | null; error: Failure | null }> {
  const asked = early ?? ownTrainees()
  await deputies
  listed = panel.myAssignedClients
  const [own, exposed] = await Promise.all([
    asked.then((answer) => (answer.error && early ? ownTrainees() : answer)),
    panel.myAssignedClients.length
      ? sb.from('clients').select().in('email', panel.myAssignedClients).order('created_at')
      : { data: [], error: null },
  ])
  if (exposed.error) panel.deputyRead = 'failed'
  if (own.error) return own
  // Without the exposed ones a deputy would take a failed load for an empty list.
  if (exposed.error && !own.data.length) return exposed
  const known = new Set(own.data.map(({ email }) => email))
  const others = (exposed.data ?? panel.clients.filter(({ _deputy }) => _deputy)).filter(
    ({ email }) => !known.has(email),
  )
  const all: Trainee[] = [...own.data, ...others.map((trainee) => ({ ...trainee, _deputy: true as const }))]
  return { data: all.sort(byClientName), error: exposed.error }
}

/** For how long the list is taken as it was read. */
const FRESH = 5 * 60_000

/**
 * After work on one trainee's card only he is read again: hundreds of others have not changed within minutes.
 * Whatever is odd about the answer is for the whole list to tell.
 */
export async function refreshClients(email: string | null): Promise<void> {
  const known = email && traineeOf(email)
  if (!known || panel.clientsLoadError || Date.now() - readAt > FRESH) return loadClients()
  const { data } = await sb.from('clients').select().eq('email', email).maybeOne()
  if (data?.coach_email !== known.coach_email) return loadClients()
  changeTrainee(email, data)
  await loadClientDecorations([email])
}

/** Packages and debts come after the list is on screen. What can't be read leaves what was known. */
export async function loadClientDecorations(emails = panel.clients.map(({ email }) => email)): Promise<void> {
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
  const bought = packages.data?.map((found) => [found.client_email, found] as const)
  panel.clientPackageMap = readAnew(panel.clientPackageMap, emails, bought)
  panel.clientDebtMap = readAnew(panel.clientDebtMap, emails, debts.data && debtBalances(debts.data))
  const error = packages.error ?? debts.error
  if (!error) panel.moneyRead = 'loaded'
  else if (panel.moneyRead === 'loading') panel.moneyRead = 'failed'
  if (error && isPassing(error)) whenLineIsBack(readMoneyAgain)
  changed()
}

const readMoneyAgain = () => loadClientDecorations()

/** What was read of these trainees takes the place of what was known of them. */
function readAnew<Value>(
  known: Map<string, Value>,
  emails: readonly string[],
  read: Iterable<readonly [string, Value]> | null | undefined,
): Map<string, Value> {
  if (!read) return known
  const asked = new Set(emails)
  const current = new Set(panel.clients.map(({ email }) => email))
  return new Map([...[...known].filter(([email]) => current.has(email) && !asked.has(email)), ...read])
}
