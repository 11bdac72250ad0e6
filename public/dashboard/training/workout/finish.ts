/**
 * The end of a workout: its log is stored, his coach hears of it and gets the films, and he sees what he did. What ends
 * without a line has a place of its own on the device and goes out by itself, from whatever screen and at each start.
 * Day and minutes are those of the first press on "finish".
 */
import { loggedExercises, previousVolume, workoutsBefore } from '../../../../domain/training/workout-log.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { tell } from '../../../ui/ask.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { readLogs, workoutLogs } from '../../read.ts'
import { showVolumeModal } from '../volume/report.ts'
import { celebratePR } from './celebration.ts'
import { uploadSetVideos } from './films.ts'
import { finishedWorkouts, forget, keep, keptOf, WAITS } from './kept.ts'
import { changeSession, live, persistWorkout, type Workout, workoutOf } from './live.ts'
import { type LoggedWorkout, type NotSaved, notSaved, saveWorkout } from './save.ts'
import { tellOthers } from './tell.ts'

export async function finishWorkout(): Promise<void> {
  const { workout } = live
  if (workout?.step !== 'open') return
  if (!loggedExercises(workout.session.exercises).length) return tell('יש לסיים לפחות סט אחד לפני שמירה')
  changeSession((session) => ({ ...session, endedAt: session.endedAt ?? Date.now() }))
  persistWorkout()
  const why = await send(workout)
  // What was refused is his again: it can be gone on with, or cancelled.
  if (why && !workout.waits) changeSession(({ endedAt, ...session }) => session)
  persistWorkout()
  // Meanwhile the page may send it by itself.
  const kept = workout.waits ? `\n${WAITS}` : ''
  if (why) await tell(`שגיאה בשמירה: ${why}${kept}`, undefined, { until: live.screen?.closed })
}

/** One after the other, as they ended: a record is one against those before it. */
export async function sendFinished(): Promise<void> {
  for (const session of finishedWorkouts()) {
    const workout = workoutOf(session)
    if (workout.session.endedAt) await send(workout)
  }
}

/** Why it could not be stored. Null: it was, or it is on its way. */
async function send(workout: Workout): Promise<string | null> {
  if (workout.step !== 'open') return null
  workout.waits = false
  step(workout, 'saving')
  const outcome = await inTurn(workout)
  if (outcome && !('why' in outcome)) {
    await showSent(workout, outcome)
    return null
  }
  if (outcome?.mayWorkLater) {
    workout.waits = true
    whenLineIsBack(sendFinished)
  }
  step(workout, 'open')
  return outcome?.why ?? null
}

function step(workout: Workout, now: Workout['step']): void {
  workout.step = now
  changed()
}

const PATIENCE = 60_000
/** By then a tab knows what another one has removed from the device. */
const HEARD = 100

/** Two tabs may have the same workout to send: the second one waits, and finds it gone. Only who stored it tells. */
async function inTurn(workout: Workout): Promise<LoggedWorkout | NotSaved | null> {
  if (!navigator.locks) return store(workout)
  const wasKept = !!keptOf(workout.session)
  const signal = AbortSignal.timeout(PATIENCE)
  const work = async () => {
    await new Promise((done) => setTimeout(done, HEARD))
    return wasKept && !keptOf(workout.session) ? null : store(workout)
  }
  return navigator.locks.request('finished workouts', { signal }, work).catch((error) => {
    if (!signal.aborted) throw error
    return notSaved(null)
  })
}

/** Once more when he has done another set meanwhile. */
async function store(workout: Workout): Promise<LoggedWorkout | NotSaved> {
  for (;;) {
    const session = { ...workout.session, version: (workout.session.version ?? 0) + 1 }
    workout.session = session
    keep(session)
    const outcome = await saveWorkout(session)
    if ('why' in outcome) return outcome
    if (workout.session.exercises !== session.exercises) continue
    step(workout, 'sent')
    forget(session)
    return outcome
  }
}

async function showSent(workout: Workout, outcome: LoggedWorkout): Promise<void> {
  const wasOpen = live.workout === workout
  const { session, films } = workout
  tellOthers(outcome)
  void readLogs()
  await uploadSetVideos(
    [...films].map(([place, file]) => ({
      place,
      file,
      exercise: session.exercises[place]?.name || `תרגיל ${place + 1}`,
      dayName: session.dayName,
    })),
  )
  if (live.workout === workout) await live.screen?.close()
  if (wasOpen) showWhatHeDid(outcome)
  else
    toast('האימון שחיכה לחיבור נשלח ✓', 'ok', {
      action: { label: 'לדוח', run: () => showWhatHeDid(outcome) },
    })
}

function showWhatHeDid({ log, minutes, pace, records, earlier }: LoggedWorkout): void {
  // He has begun another one meanwhile: nothing may come between him and its sets.
  if (live.workout) return
  showVolumeModal({
    vol: log.total_volume,
    previous: previousVolume(log.day_name, earlier ?? workoutsBefore(workoutLogs(), log)),
    totalSets: log.exercises.flatMap(({ sets }) => sets).length,
    exCount: log.exercises.length,
    durationMin: minutes,
    dayName: log.day_name,
    pace,
  })
  if (records.length) setTimeout(celebratePR, 600, records)
}
