/**
 * The end of a workout: its log is stored, his coach hears of it and gets the films, and he sees what he did. Until
 * the log's row has come back, the workout stays open and kept, and ends when "finish" was first pressed.
 */
import { loggedExercises, previousVolume, workoutsBefore } from '../../../../domain/training/workout-log.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { tell } from '../../../ui/ask.ts'
import { changed } from '../../../ui/draw.ts'
import { readLogs } from '../../read.ts'
import { app } from '../../state.ts'
import { showVolumeModal } from '../volume/report.ts'
import { celebratePR } from './celebration.ts'
import { uploadSetVideos } from './films.ts'
import { changeSession, forget, live, persistWorkout, type Workout } from './live.ts'
import { type LoggedWorkout, saveWorkout } from './save.ts'
import { tellOthers } from './tell.ts'

export async function finishWorkout(): Promise<void> {
  const { workout } = live
  if (workout?.step !== 'open') return
  if (!loggedExercises(workout.session.exercises).length) return tell('יש לסיים לפחות סט אחד לפני שמירה')
  const why = await end(workout)
  // Meanwhile the page may send it by itself.
  if (why) await tell(`שגיאה בשמירה: ${why}`, undefined, { until: live.screen?.closed })
}

/** Why it could not be stored; null when it was, or when he went on meanwhile. */
async function end(workout: Workout): Promise<string | null> {
  changeSession((session) => ({ ...session, endedAt: session.endedAt ?? Date.now() }))
  persistWorkout()
  const { session } = workout
  workout.waits = false
  step(workout, 'saving')
  const outcome = await saveWorkout(session)
  step(workout, 'open')
  if ('why' in outcome) {
    if (outcome.mayWorkLater) sendWhenLineIsBack(workout)
    return outcome.why
  }
  // Another set since the press: it is not over, and the next press saves the same log again.
  if (!workout.session.endedAt) return null
  step(workout, 'sent')
  forget(session)
  tellOthers(outcome)
  void readLogs()
  await uploadSetVideos(
    [...workout.films].map(([place, file]) => ({
      place,
      file,
      exercise: session.exercises[place]?.name || `תרגיל ${place + 1}`,
      dayName: session.dayName,
    })),
  )
  if (live.workout === workout) await live.screen?.close()
  showWhatHeDid(outcome)
  return null
}

function step(workout: Workout, now: Workout['step']): void {
  workout.step = now
  changed()
}

let callOff: (() => void) | undefined

/** An ended workout that is still open is sent by the page itself, without another word when that fails. */
export function sendWhenLineIsBack(workout: Workout): void {
  workout.waits = true
  changed()
  callOff?.()
  callOff = whenLineIsBack(() => {
    if (live.workout === workout && workout.step === 'open' && workout.session.endedAt) void end(workout)
  })
}

function showWhatHeDid({ log, minutes, pace, records, earlier }: LoggedWorkout): void {
  // He has begun another one while the films were sent: nothing may come between him and its sets.
  if (live.workout) return
  showVolumeModal({
    vol: log.total_volume,
    previous: previousVolume(log.day_name, earlier ?? workoutsBefore(app.workoutLogs, log)),
    totalSets: log.exercises.flatMap(({ sets }) => sets).length,
    exCount: log.exercises.length,
    durationMin: minutes,
    dayName: log.day_name,
    pace,
  })
  if (records.length) setTimeout(celebratePR, 600, records)
}
