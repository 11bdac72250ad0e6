/** Starts the panel for the signed-in user, or shows a screen that says why it can't start. */
import type { Tables } from '../../../../backend/client/client.ts'
import { readPrices } from '../../../../domain/prices.ts'
import { sb } from '../../../backend.ts'
import { within } from '../../../device/connection.ts'
import { queueLoad } from '../../../rows/load-queue.ts'
import { loadRow } from '../../../rows/load-row.ts'
import { whenAddressChanges } from '../../../session/address.ts'
import { goToSignIn } from '../../../session/sign-out.ts'
import { watchSession } from '../../../session/watch.ts'
import { loadBalance } from '../../../shared/credits/wallet.ts'
import { loadLibraries } from '../../../shared/libraries/load.ts'
import { initOneSignal } from '../../../shared/push/register.ts'
import { changed, painted, redraw } from '../../../ui/draw.ts'
import { hideLoader } from '../../../ui/loading.ts'
import { refreshSections } from '../../../ui/sections.ts'
import { accounts } from '../../accounts.ts'
import { trackActivity } from '../../activity.ts'
import { type Card, cardIsOpen, leaveCard, openCard } from '../../card.ts'
import { churn } from '../../churn-alerts.ts'
import { loadDeputyState } from '../../deputies.ts'
import { afterRefusal } from '../../edit-rights.ts'
import { coachRow, ownTeam, traineeRow } from '../../first.ts'
import { rememberedClient, rememberOpenClient } from '../../last-open.ts'
import { drawListSoon } from '../../list/trainees/sidebar.ts'
import { loadTokens } from '../../money/credits/credits.ts'
import { loadNotifications, notices } from '../../notices.ts'
import { showTrainee } from '../../select-client.ts'
import { me, ownTrainees, panel, team, traineeOf } from '../../state.ts'
import { checkStudioMembership, loadStudio, loadStudioWaiting, myStudioOwner } from '../../studio/studio.ts'
import { autopilot, updateAutopilot } from '../../talk/automatic-reply/hours.ts'
import { watchScheduled } from '../../talk/broadcast/scheduled.ts'
import { listIsOld, loadClients, refreshTrainee } from '../../trainees.ts'
import { loadUnreadCounts } from '../../unread.ts'
import { watchForCopying } from '../activity/guards.ts'
import { reloadNotices } from '../bell/bell.ts'
import { isStillListed } from '../card/still-listed.ts'
import {
  showDeputyNotActivated,
  showLoadError,
  showPendingApproval,
  showProofNeeded,
  showSignedOut,
} from './stopped.ts'

/** Intervals in ms: for recording that the panel is open, and for `keepCurrent`. */
const HEARTBEAT = 5 * 60_000
const NEWS = 60_000

/** How long the start waits for slow requests, in seconds. The panel then appears, and late data is added to it. */
const SOON = 3
const LONGEST = 6

export async function init(): Promise<void> {
  const session = await sb.auth.session()
  if (!session) return goToSignIn()
  const { email } = session

  // Requests the first screen's data before knowing whether the user is a coach: hardly anybody else opens this page.
  panel.coachEmail = email
  panel.askTeam = ownTeam
  const early = { deputies: loadDeputyState(), trainees: ownTrainees.load(panel) }
  const alsoTrainee = traineeRow(email)
  const { data: coach, error } = await loadRow(() => coachRow(email), sb.auth.renew)
  if (error) return (await sb.auth.session()) ? showLoadError(error) : goToSignIn()
  if (!coach) return withoutCoachRow(email)

  knowCoach(coach)
  watchWhoIsSignedIn()
  followAddress()
  if (panel.coachRole === 'pending') {
    keepCurrent([followCoach])
    addEventListener('focus', followCoach) // the mail about the approval may be in a window beside this one
    void initOneSignal({ asks: true })
    return showPendingApproval(panel.coachName)
  }

  const known = alsoTrainee.then(({ data }) => {
    panel.isAlsoTrainee = !!data
    changed()
  })
  await within(SOON, known)
  const deputies = early.deputies.then(() => team.failure(panel) && loadDeputyState())
  const list = Promise.all([loadClients(early.trainees), within(SOON, deputies)])
  // Reopening the last card needs the list. The lobby doesn't: it waits only for what may add a line above it.
  await (rememberedClient() ? within(LONGEST, list) : within(SOON, deputies))
  const studio = panel.canEdit ? null : beginStudio()
  if (studio) await within(SOON, Promise.all([studio, list]))
  if (!(ownTrainees.of(panel) && (reopenLastTrainee() || (await openTimetable())))) panel.lobby = {}
  redraw()
  hideLoader()
  await painted()
  void queueLoad(loadTokens)
  if (!studio) void beginStudio()
  void initOneSignal({ asks: true })
  await within(LONGEST, list)

  drawListSoon()
  loadLibraries(me, within(LONGEST, accounts.answer(panel)))
  void import('../../../brand/install.ts').then((brand) => brand.applyCoachOwnIcon(coach))
  churn.begin(panel)
  notices.begin(panel)
  followCredits()
  void loadStudioWaiting()
  afterRefusal(async () => !cardIsOpen() || isStillListed(openCard()))
  watchScheduled()
  trackActivity('tracker_start', { clients: panel.clients.length })
  watchForCopying()
  setInterval(() => trackActivity('heartbeat'), HEARTBEAT)
  for (const event of ['pointermove', 'pointerdown', 'scroll', 'keydown'])
    addEventListener(event, () => (usedAt = Date.now()), { capture: true, passive: true })
  keepCurrent(onReturn)
}

/** When the coach last moved the pointer, scrolled or typed, in ms since 1970. */
let usedAt = 0
/** How long the coach pauses before an open panel reloads what is on screen, in ms: nothing may move under a finger. */
const PAUSE = 5000

/** `isBack`: the coach has returned, or hasn't used the open panel for a while. Otherwise only news is loaded. */
type Return = (isBack: boolean) => unknown

/** The panel stays open all day, while trainees, deputies and the platform's owner change what it shows. */
const onReturn: readonly Return[] = [
  (isBack) => (isBack ? loadNotifications() : reloadNotices()),
  loadStudioWaiting,
  () => panel.clients.length && loadUnreadCounts(),
  (isBack) => isBack && loadBalance(panel.coachEmail),
  (isBack) => isBack && churn.load(panel),
  (isBack) => (isBack || !panel.canEdit) && followCoach(),
  (isBack) => (panel.clients.length ? isBack && team.load(panel) : loadFirstTrainees()),
  (isBack) => cardIsOpen() && (isBack ? comeBackTo : followCard)(openCard()),
  (isBack) => isBack && !cardIsOpen() && listIsOld() && reloadLobby(),
]

/** Runs `all` when the coach returns to the panel, and every minute while it is visible. */
function keepCurrent(all: readonly Return[]): void {
  const run = (isBack: boolean) => {
    if (!document.hidden) for (const hear of all) void hear(isBack)
  }
  document.addEventListener('visibilitychange', () => run(true))
  // A list that failed to load reloads with the connection.
  setInterval(() => run(listIsOld() && !panel.clientsLoadError && Date.now() - usedAt > PAUSE), NEWS)
}

/** New coaches and deputies wait for somebody else to give them their first trainees. */
async function loadFirstTrainees(): Promise<void> {
  if (panel.clients.length) return
  await Promise.all([ownTrainees.load(panel), team.load(panel)])
  if (panel.clients.length) void loadClients()
}

async function followCard(card: Card): Promise<void> {
  void (await import('../../money.ts')).followClaims(card)
  void (await import('../../body/declaration/section.ts')).followSignature(card)
}

/** Shows credits as soon as the platform's owner grants them. */
const followCredits = (): unknown =>
  sb.listen(
    'own-credits',
    'token_usage',
    { coach_email: panel.coachEmail },
    ({ amount }) => amount < 0 && loadBalance(panel.coachEmail),
    () => loadBalance(panel.coachEmail),
  )

function reloadLobby(): void {
  if (panel.lobby) refreshSections(panel.lobby)
  void loadClients()
}

async function comeBackTo(card: Card): Promise<void> {
  if (!(await isStillListed(card))) return
  refreshSections(card)
  void refreshTrainee(card.email)
}

/**
 * Reads the coach's own row again: another device may have changed it, or the platform's owner the coach's role. The page
 * doesn't reload for a new role, because the coach may be typing a message.
 */
async function followCoach(): Promise<void> {
  const shown = () => {
    const { coachName, coachPhone, coachPlanPrices, coachBizNumber } = panel
    return JSON.stringify([autopilot, coachName, coachPhone, coachPlanPrices, coachBizNumber])
  }
  const before = shown()
  const { data: coach, error } = await sb.from('coaches').select().eq('email', panel.coachEmail).maybeOne()
  if (!coach && !error && panel.coachRole === 'pending') return location.reload() // the owner has refused
  if (!coach || shown() !== before) return // changed here in the meantime: this answer may be older
  const role = coach.role || 'regular'
  const hasNewRole = role !== panel.coachRole
  if (hasNewRole && [role, panel.coachRole].includes('pending')) return location.reload()
  knowCoach(coach)
  if (hasNewRole) void beginStudio()
}

const beginStudio = (): Promise<unknown> => (panel.isStudioOwner ? loadStudio() : checkStudioMembership())

function knowCoach(coach: Tables['coaches']['row']): void {
  panel.coachEmail = coach.email
  panel.coachName = coach.name?.trim() ?? ''
  panel.coachPhone = coach.phone || null
  panel.coachRole = coach.role || 'regular'
  panel.isStudioOwner = panel.coachRole === 'studio_owner'
  panel.canEdit = ['senior', 'admin', 'studio_owner'].includes(panel.coachRole)
  panel.coachPlanPrices = readPrices(coach.plan_prices)
  panel.coachBizNumber = coach.biz_number ?? ''
  updateAutopilot(coach)
}

/**
 * Reacts when the session ends or somebody else signs in. Otherwise the panel would look like that of a coach without
 * trainees, because the new session may not read their rows.
 */
const watchWhoIsSignedIn = (): void =>
  watchSession(
    () => panel.coachEmail,
    (next) => {
      if (!next) showSignedOut()
      return leaveCard()
    },
  )

/** Updates the loaded data after the coach's address has changed, here or in another tab: their rows get it too. */
const followAddress = (): unknown =>
  whenAddressChanges(async (email) => {
    const former = panel.coachEmail
    panel.coachEmail = email
    ownTrainees.change(panel, (trainees) =>
      trainees.map((trainee) =>
        trainee.coach_email === former ? { ...trainee, coach_email: email } : trainee,
      ),
    )
    await Promise.all([loadClients(), loadDeputyState()])
  })

/** For a user without a coach account: a new deputy, a deputy whose access was never opened, or no coach at all. */
async function withoutCoachRow(email: string): Promise<void> {
  const agreed = await sb.rpc('agree_as_deputy')
  if (agreed.data === 'agreed') return location.reload()
  if (agreed.data === 'unproved') return showProofNeeded(email)
  const { data, error } = await sb
    .from('coach_deputies')
    .select('id')
    .eq('deputy_email', email)
    .eq('active', true)
    .limit(1)
  if (error) await showLoadError(error)
  else if (data.length) showDeputyNotActivated()
  else goToSignIn()
}

/** Opens the studio's timetable for a coach who teaches there and has no trainees. Returns false for others. */
async function openTimetable(): Promise<boolean> {
  if (panel.clients.length || !myStudioOwner()) return false
  const timetable = await within(SOON, import('../../studio/coaches/schedule.ts')).catch(() => null)
  await timetable?.openCoachStudioSchedule()
  return !!timetable
}

function reopenLastTrainee(): boolean {
  const email = rememberedClient()
  if (!email) return false
  if (traineeOf(email)) showTrainee(email)
  else if (panel.clients.length) rememberOpenClient(null) // an empty list may have failed to load
  return panel.activeEmail !== null
}
