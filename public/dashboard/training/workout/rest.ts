/**
 * The timer for the rest after a set. It stores the end time, so it is still right after the phone has suspended the
 * page.
 */
import { changed } from '../../../ui/draw.ts'
import { changeSession } from './live.ts'
import { beep } from './signals.ts'

export interface Rest {
  seconds: number
  endsAt: number
}

/** `isOver`: the rest has just ended, which the screen shows for a second. */
export const rest = { now: null as Rest | null, isOver: false }

let timer: ReturnType<typeof setTimeout> | undefined

export function startRest(seconds: number): void {
  const endsAt = Date.now() + seconds * 1000
  rest.now = { seconds, endsAt }
  rest.isOver = false
  changeSession((session) => ({ ...session, restRemaining: seconds, restEndsAt: endsAt }))
  clearTimeout(timer)
  timer = setTimeout(watch, 500)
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
