/** The rest after a set. Its end time is stored, so it is still right after the phone has suspended the page. */
import { changed } from '../../../ui/draw.ts'
import { changeSession, changeSet, live, persistWorkout } from './live.ts'
import { beep, unlockSound } from './signals.ts'

export interface Rest {
  seconds: number
  endsAt: number
}

/** `isOver`: the rest has just ended, which the screen shows for a second. */
export const rest = { now: null as Rest | null, isOver: false }

let timer: ReturnType<typeof setTimeout> | undefined

function startRest(seconds: number): void {
  const endsAt = Date.now() + seconds * 1000
  rest.now = { seconds, endsAt }
  rest.isOver = false
  changeSession((session) => ({ ...session, restRemaining: seconds, restEndsAt: endsAt }))
  clearTimeout(timer)
  timer = setTimeout(watch, 500)
}

/** Ticks a set off, which starts the rest. Undoing that doesn't stop a rest, which may belong to another set. */
export function toggleSet(index: number, number: number): void {
  const exercise = live.workout?.session.exercises[index]
  if (!exercise) return
  unlockSound()
  const completed = !exercise.sets[number]!.completed
  changeSet(index, number, { completed })
  if (completed && exercise.restTime > 0) startRest(exercise.restTime)
  persistWorkout()
}

export const secondsLeft = ({ endsAt }: Rest): number => Math.max(0, Math.round((endsAt - Date.now()) / 1000))

function watch(): void {
  if (rest.now && secondsLeft(rest.now) > 0) {
    timer = setTimeout(watch, 500)
    return
  }
  rest.isOver = true
  beep()
  changed()
  timer = setTimeout(skipRest, 1000)
}

export function skipRest(): void {
  clearTimeout(timer)
  rest.now = null
  changeSession((session) => (session.restRemaining ? { ...session, restRemaining: 0 } : session))
}
