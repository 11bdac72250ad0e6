/**
 * Finishes a workout: stores its log, notifies the coach, uploads the videos and shows the report. A workout that is
 * finished offline is kept on the device, and sent automatically when the connection is back or the app starts. Its
 * date and duration are those of the first press on "finish", or of the last change if that was hours before.
 */
import { counted, number } from '../../../../domain/numbers.ts'
import { kilosOf, repsOf } from '../../../../domain/training/logged-set.ts'
import {
  type Doubt,
  doubtfulNumbers,
  loggedExercises,
  volumesToCompare,
  workoutsBefore,
} from '../../../../domain/training/workout-log.ts'
import { endOf } from '../../../../domain/training/workout-session.ts'
import { whenOnline } from '../../../device/connection.ts'
import { ask, tell } from '../../../ui/ask.ts'
import { update } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { dayNames, readLogs, workoutLogs } from '../../read.ts'
import { wrongDate } from '../../real-day.ts'
import { loadExerciseNotes } from '../exercise-notes/marks.ts'
import { forgetRecords } from '../records/board.ts'
import { checkAndPostTeamRecords } from '../records/team-records.ts'
import { showVolumeModal } from '../volume/report.ts'
import { celebrateRecords } from './celebration.ts'
import { finishedWorkouts, forget, keptOf } from './kept.ts'
import {
  changeSession,
  keepWorkout,
  live,
  persistWorkout,
  type Workout,
  waitingText,
  waitingWorkouts,
  workoutOf,
} from './live.ts'
import { type LoggedWorkout, type NotSaved, notSaved, saveWorkout } from './save.ts'
import { setId } from './set-row.ts'
import { pushToCoach } from './tell.ts'
import { uploadSetVideos } from './videos.ts'

export async function finishWorkout(): Promise<void> {
  const { workout } = live
  if (workout?.step !== 'open') return
  const exercises = loggedExercises(workout.session)
  if (!exercises.length) return tell('יש לסיים לפחות סט אחד לפני שמירה')
  if (!(await areMeant(doubtfulNumbers(exercises, workoutLogs())))) return
  const wrong = wrongDate()
  if (wrong) await tell(`${wrong}\nהאימון יישמר בתאריך הנכון.`, { until: live.screen?.closed })
  changeSession((session) => ({ ...session, endedAt: session.endedAt ?? endOf(session) }))
  persistWorkout()
  const why = await send(workout)
  // A refused workout is open again: the trainee can continue or cancel it.
  if (why && !workout.waits) changeSession(({ endedAt, ...session }) => session)
  persistWorkout()
  // The message closes by itself if the workout is sent in the meantime.
  const kept = workout.waits ? `\n${waitingText([workout])}` : ''
  if (why) await tell(`שגיאה בשמירה: ${why}${kept}`, { until: live.screen?.closed })
}

const meant = new Set<string>()

/** Asks about numbers that are far above all others, each only once. Returns whether to store them. */
async function areMeant(doubts: readonly Doubt[]): Promise<boolean> {
  for (const doubt of doubts) {
    const question = questionAbout(doubt)
    const buttons = { yes: 'שמור', no: 'תקן', until: live.screen?.closed }
    if (!meant.has(question) && !(await ask(question, buttons))) {
      focusNumber(doubt)
      return false
    }
    meant.add(question)
  }
  return true
}

/** Puts the focus on the doubtful number, which may be far up in a long workout. */
function focusNumber({ exercise, of, typed }: Doubt): void {
  const read = of === 'kilos' ? kilosOf : repsOf
  live.workout?.session.exercises.forEach(({ name, sets }, exerciseIndex) => {
    const number = sets.findIndex(
      (set) => (set.done_as ?? name) === exercise && read(of === 'kilos' ? set.weight : set.reps) === typed,
    )
    if (number < 0) return
    const fields = document.querySelectorAll<HTMLElement>(`#${setId(exerciseIndex, number)} input`)
    fields[of === 'kilos' ? 0 : 1]?.focus()
  })
}

const questionAbout = ({ exercise, of, typed, highest }: Doubt): string =>
  of === 'kilos'
    ? `${exercise}: לשמור ${number(typed)} ק"ג?\nהמשקל הכי כבד חוץ מזה: ${number(highest)} ק"ג.`
    : `${exercise}: לשמור ${number(typed)} חזרות?\nבדרך כלל עד ${counted(highest, 'חזרה אחת', 'חזרות')}.`

/**
 * Sends finished workouts in the order in which they ended, because records are compared with earlier workouts. Also
 * sends those for which the device had no room.
 */
export async function sendFinished(): Promise<void> {
  const finished = new Set([...finishedWorkouts().map(workoutOf), ...waitingWorkouts()])
  const endOf = ({ session }: Workout) => session.endedAt ?? 0
  for (const workout of [...finished].sort((a, b) => endOf(a) - endOf(b)))
    if (workout.session.endedAt) await send(workout)
}

/** Returns why the workout couldn't be stored. Null if it was stored, or is being sent elsewhere. */
async function send(workout: Workout): Promise<string | null> {
  if (workout.step !== 'open') return null
  workout.waits = false
  step(workout, 'saving')
  const outcome = await inTurn(workout).catch((error): NotSaved => {
    console.error(error)
    return { why: 'האימון לא נשמר', mayWorkLater: false }
  })
  if (outcome && !('why' in outcome)) {
    await showSent(workout, outcome)
    return null
  }
  if (outcome?.mayWorkLater) {
    workout.waits = true
    whenOnline(sendFinished)
  }
  step(workout, 'open')
  return outcome?.why ?? null
}

const step = (workout: Workout, now: Workout['step']): void => update(workout, { step: now })

/** How long a tab waits for another one that is sending, in ms. */
const TIMEOUT = 60_000
/** How long it takes, in ms, until a tab sees what another one has removed from the device. */
const HEARD = 100

/** Only one tab sends a workout and reports the result. A second one waits, finds the workout gone, and gets null. */
async function inTurn(workout: Workout): Promise<LoggedWorkout | NotSaved | null> {
  if (!navigator.locks) return store(workout)
  const wasKept = !workout.isOnlyHere && !!keptOf(workout.session)
  const signal = AbortSignal.timeout(TIMEOUT)
  const work = async () => {
    await new Promise((done) => setTimeout(done, HEARD))
    return wasKept && !keptOf(workout.session) ? null : store(workout)
  }
  return navigator.locks.request('finished workouts', { signal }, work).catch((error) => {
    if (!signal.aborted) throw error
    return notSaved(null)
  })
}

/** Stores the log. Stores it again if the trainee has changed a set in the meantime. */
async function store(workout: Workout): Promise<LoggedWorkout | NotSaved> {
  for (;;) {
    const session = { ...workout.session, version: (workout.session.version ?? 0) + 1 }
    workout.session = session
    keepWorkout(workout)
    const outcome = await saveWorkout(session)
    if ('why' in outcome) return outcome
    if (workout.session.exercises !== session.exercises) continue
    step(workout, 'sent')
    forget(session)
    return outcome
  }
}

/** What follows a stored log, even before its videos are uploaded. Nothing waits for it. */
const afterLog: readonly ((workout: LoggedWorkout) => unknown)[] = [
  pushToCoach,
  checkAndPostTeamRecords,
  forgetRecords,
  ({ records }) => records.length && loadExerciseNotes(),
]

async function showSent(workout: Workout, outcome: LoggedWorkout): Promise<void> {
  const wasOpen = live.workout === workout
  const { session, videos } = workout
  for (const hear of afterLog) void Promise.resolve(outcome).then(hear).catch(console.error)
  void readLogs()
  await uploadSetVideos(
    [...videos].map(([exerciseIndex, video]) => ({ ...video, exerciseIndex, dayName: session.dayName })),
  )
  if (live.workout === workout) await live.screen?.close()
  if (wasOpen) showReport(outcome)
  else
    toast('האימון שחיכה לחיבור נשלח ✓', 'ok', {
      action: { label: 'לדוח', run: () => showReport(outcome) },
    })
}

function showReport({ log, pace, records, earlier }: LoggedWorkout): void {
  // The trainee has started another workout, which nothing may cover.
  if (live.workout) return
  const volumes = volumesToCompare(log, earlier ?? workoutsBefore(workoutLogs(), log), dayNames())
  showVolumeModal({
    volume: log.total_volume,
    // The page knows only the newest workouts. If this day isn't among them, it may still not be the first.
    volumes: earlier || volumes?.[0] ? volumes : null,
    totalSets: log.exercises.flatMap(({ sets }) => sets).length,
    exerciseCount: log.exercises.length,
    minutes: log.minutes,
    dayName: log.day_name,
    pace,
  })
  if (records.length) setTimeout(celebrateRecords, 600, records)
}
