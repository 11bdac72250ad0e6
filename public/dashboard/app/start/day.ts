/**
 * What the app loads, when it starts and on each new day. Phones keep a page for days: then yesterday's numbers
 * would go on as today's, and the plan that his coach changed in the evening would never come.
 */
import { todayStr } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { within } from '../../../device/line.ts'
import { queueLoad } from '../../../rows/load-queue.ts'
import { changed } from '../../../ui/draw.ts'
import { earlyLoads, firstLoads, loads, returns } from '../../places.ts'
import { readPlans } from '../../read.ts'
import { app, beginsDay, ownTrainee } from '../../state.ts'
import { checkCoachApproval } from '../coaching/coach.ts'
import { stage } from './stage.ts'

const MOMENT = 0.3

/** It pushes nothing away that is in sight: the home screen waits for it, but not longer than a moment. */
export const beginHome = (): Promise<unknown> =>
  within(MOMENT, Promise.all(firstLoads.map((load) => guarded(() => load(stage.today)))))

/** What needs only his row. Nothing waits for it. */
export function beginEarly(): void {
  void checkCoachApproval()
  void sb.rpc('update_own_last_seen')
  for (const load of earlyLoads) void guarded(() => load(stage.today))
}

const PATIENCE = 3

/** All that comes after his plans, for which it waits a little, and not for one that hangs. */
export async function loadRest(plans: Promise<unknown>): Promise<void> {
  await within(PATIENCE, plans)
  const loading = loads.map((load) => queueLoad(() => guarded(() => load(stage.today))))
  await within(PATIENCE, Promise.all(loading))
}

/** One card that fails is one card less, and never the end of the start. */
async function guarded(work: () => unknown): Promise<void> {
  try {
    await work()
  } catch (error) {
    console.error(error)
  }
}

export function watchDays(): void {
  document.addEventListener('visibilitychange', () => document.hidden || comeBack())
  document.addEventListener('input', () => {
    typedAt = Date.now()
  })
  beginsDay(beginDay)
  waitForMidnight()
}

/** His coach may have changed plan, menu or end date since he last looked. */
async function comeBack(): Promise<void> {
  const isNewDay = todayStr() !== stage.today.date
  if (isNewDay) beginDay()
  else void Promise.all([ownTrainee.load(app), readPlans()])
  for (const hear of returns) void guarded(() => hear(stage.today, isNewDay))
}

/** Records of sections begin anew at once, so that what he taps now counts for the new day; the rows follow. */
function beginDay(): void {
  stage.today = { date: todayStr() }
  changed()
  void readDay()
}

/** Everything that was read at the start, once more. */
export async function readDay(): Promise<void> {
  await within(PATIENCE, ownTrainee.load(app))
  void beginHome()
  beginEarly()
  await loadRest(readPlans())
}

/**
 * Somebody who is up at midnight has the page open. What he is typing is left alone until he pauses; a field that he
 * left with the caret in it is not typed in.
 */
function waitForMidnight(): void {
  const now = new Date()
  const midnight = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1)
  setTimeout(turn, midnight.getTime() - now.getTime() + 1000)
}

const MINUTE = 60_000
let typedAt = 0

function turn(): void {
  if (Date.now() - typedAt < MINUTE) return void setTimeout(turn, MINUTE)
  if (!document.hidden && todayStr() !== stage.today.date) beginDay()
  waitForMidnight()
}
