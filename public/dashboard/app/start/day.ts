/**
 * Loads the app's data at the start and on each new day. Phones keep a page open for days: without a reload,
 * yesterday's numbers would pass for today's, and the coach's changes to the plan would never arrive.
 */
import { currentDay } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { within } from '../../../device/connection.ts'
import { queueLoad } from '../../../rows/load-queue.ts'
import { changed } from '../../../ui/draw.ts'
import { checkCoachApproval, ownCoachRow } from '../../coach.ts'
import { earlyLoads, firstLoads, onReturn, startLoads } from '../../places.ts'
import { readPlans } from '../../read.ts'
import { app, beginsDay, followsOwnRow, ownTrainee } from '../../state.ts'
import { checkMeetings } from '../../talk/meetings/sync.ts'
import { loadInvitation } from '../../team/deputy/invitation.ts'
import { live } from '../../training/workout/live.ts'
import { stage } from './stage.ts'

/** In seconds. */
const MOMENT = 0.3

/** Loads what appears above the home screen's buttons. It waits a moment, so that nothing moves them later. */
export const beginHome = (): Promise<unknown> =>
  within(MOMENT, Promise.all(firstLoads.map((load) => guarded(() => load(stage.today)))))

/** Starts the loads that need only the trainee's row. Nothing waits for them. */
export function beginEarly(): void {
  void checkCoachApproval()
  void sb.rpc('update_own_last_seen').then()
  for (const load of earlyLoads) void guarded(() => load(stage.today))
}

/** In seconds. */
const TIMEOUT = 3

/** Loads everything that comes after the plans. Waits for the plans first, but only for a few seconds. */
export async function loadRest(plans: Promise<unknown>): Promise<void> {
  await within(TIMEOUT, plans)
  const loading = startLoads.map((load) => queueLoad(() => guarded(() => load(stage.today))))
  await within(TIMEOUT, Promise.all(loading))
}

/** Logs a failure, so that one broken card doesn't stop the start. */
async function guarded(work: () => unknown): Promise<void> {
  try {
    await work()
  } catch (error) {
    console.error(error)
  }
}

export function watchDays(): void {
  const firstCoach = app.clientData?.coach_email
  // The app starts again if the trainee has another coach now, because it shows the coach's name, contact details and
  // colours everywhere. It also does if a new coach asks them (`is_asked`). Not during a workout, whose videos would be
  // lost.
  followsOwnRow((row) => {
    if (!live.workout && (row.coach_email !== firstCoach || row.is_asked)) location.reload()
  })
  document.addEventListener('visibilitychange', () => document.hidden || comeBack())
  document.addEventListener('input', () => {
    typedAt = Date.now()
  })
  beginsDay(beginDay)
  setInterval(() => document.hidden || checkMeetings(), MINUTE)
  waitForMidnight()
}

/** The coach may have changed the plan in the meantime, and the platform's owner may have removed the coach. */
async function comeBack(): Promise<void> {
  if (currentDay() !== stage.today.date) return beginDay()
  void Promise.all([ownTrainee.load(app), checkCoachApproval(), readPlans(), loadWayToPanel()])
  for (const load of onReturn) void guarded(() => load(stage.today))
}

/** Loads whether the trainee is a coach too, or invited to be a deputy. Both lead to the coach panel. */
const loadWayToPanel = (): Promise<unknown> => Promise.all([ownCoachRow.load(app), loadInvitation()])

/** Starts the new day's records at once, so that taps count for the new day. Its rows load afterwards. */
function beginDay(): void {
  stage.today = { date: currentDay() }
  changed()
  void readDay()
}

/** Reloads everything that the start loaded. */
export async function readDay(): Promise<void> {
  await within(TIMEOUT, ownTrainee.load(app))
  void beginHome()
  void loadWayToPanel()
  beginEarly()
  await loadRest(readPlans())
}

/** Starts the new day at midnight if the page is open, but waits until nobody has typed for a minute. */
function waitForMidnight(): void {
  const now = new Date()
  const midnight = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1)
  setTimeout(startNewDay, midnight.getTime() - now.getTime() + 1000)
}

const MINUTE = 60_000
let typedAt = 0

function startNewDay(): void {
  if (Date.now() - typedAt < MINUTE) return void setTimeout(startNewDay, MINUTE)
  if (!document.hidden && currentDay() !== stage.today.date) beginDay()
  waitForMidnight()
}
