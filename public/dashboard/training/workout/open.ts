/** Starts a workout, resumes the one that this device keeps, and leaves it for later. */
import { startSession, type WorkoutSession } from '../../../../domain/training/workout-session.ts'
import { ask } from '../../../ui/ask.ts'
import { openDialog } from '../../../ui/dialog.ts'
import { changed, painted } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { coachFreezeBlocked } from '../../coach.ts'
import { trainingPlanLocal } from '../../read.ts'
import { getSavedWorkout, mayCancel, whenOtherTabKeeps } from './kept.ts'
import {
  followOtherTab,
  isWorthKeeping,
  live,
  persistWorkout,
  suggestWhenKnown,
  trainedBefore,
  videosOf,
  waitingText,
  workoutOf,
} from './live.ts'
import { skipRest } from './rest.ts'
import { roomToType } from './room-to-type.ts'
import { scrollToNextSet, sessionView } from './screen.ts'

/** `index`: the day's index in the plan. */
export async function startWorkout(index: number): Promise<void> {
  const day = trainingPlanLocal()[index]
  if (coachFreezeBlocked() || !day) return
  const waiting = getSavedWorkout()
  if (waiting && isWorthKeeping(waiting) && !(await mayCancel())) return
  show(startSession(day, trainedBefore()))
  void painted().then(persistWorkout)
}

export function resumeWorkout(): void {
  const session = getSavedWorkout()
  if (!session) {
    changed()
    return
  }
  show({ ...session, restRemaining: 0 })
  void scrollToNextSet()
  persistWorkout() // so that another tab with this workout shows the same
}

/** How often the workout is saved on the device, in ms. No more is lost if the page closes without any event. */
const KEPT_EVERY = 15_000

function show(session: WorkoutSession): void {
  live.workout = workoutOf(session)
  const clock = setInterval(persistWorkout, KEPT_EVERY)
  const label = session.dayName || 'אימון'
  const screen = openDialog({ label, kind: 'live-workout', mayClose: confirmCloseSession }, sessionView)
  const endTyping = roomToType()
  void suggestWhenKnown()
  live.screen = screen
  void screen.closed.then(() => {
    clearInterval(clock)
    endTyping()
    if (live.screen !== screen) return // the trainee has started the next workout
    skipRest()
    live.workout = live.screen = null
    changed()
  })
  void painted().then(changed) // the page below is hidden, and would delay the workout's first paint
}

/**
 * Asks before Back, Escape or ✕ leave the workout for later. A finished one closes without a question, because it is
 * sent automatically, and so does an empty one, because there is nothing to keep.
 */
async function confirmCloseSession(): Promise<boolean> {
  const { workout, screen } = live
  const words = { yes: 'יציאה', no: 'המשך באימון' }
  const isUnderWay = !!workout && !workout.session.endedAt && isWorthKeeping(workout.session)
  const may = !isUnderWay || (await ask(question(workout.session), { ...words, until: screen?.closed }))
  if (may) persistWorkout()
  if (workout?.waits) toast(waitingText([workout]), 'info', { seconds: workout.videos.size ? 6 : 4 })
  return may
}

/** The device keeps the workout, but not its videos. */
const question = (session: WorkoutSession): string => `לצאת מהאימון? הוא יישמר ותוכל להמשיך אותו בכל רגע.
${videosOf(session) ? `${videosOf(session) === 1 ? 'הסרטון יישמר' : 'הסרטונים יישמרו'} רק אם האפליקציה תישאר פתוחה.\n` : ''}
(לביטול מוחלט — לחץ "בטל אימון" בבאנר שיופיע)`

addEventListener('pagehide', persistWorkout)
document.addEventListener('visibilitychange', () => document.hidden && persistWorkout())

whenOtherTabKeeps(() => {
  if (followOtherTab()) return
  toast('האימון הסתיים בחלון אחר', 'info', { seconds: 4 })
  void live.screen?.close()
})
