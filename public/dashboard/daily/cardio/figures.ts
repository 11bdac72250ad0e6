/** Computes what the cardio clock shows, on the home screen and on its card. */
import { cardioIsRunning, cardioTarget, secondsOnClock } from './clock.ts'

export interface Figures {
  minutes: number
  target: number
  /** The completed part of the target, from 0 to 1. */
  share: number
  isDone: boolean
  isRunning: boolean
  seconds: number
  /** For example "75:05": there are no hours. */
  text: string
  tone: 'good' | 'accent' | 'bad'
}

export function cardioFigures(): Figures {
  const seconds = secondsOnClock()
  const minutes = Math.floor(seconds / 60)
  const target = cardioTarget()
  const isDone = target > 0 && minutes >= target
  const isRunning = cardioIsRunning()
  const two = (part: number) => String(part).padStart(2, '0')
  return {
    minutes,
    target,
    share: target ? Math.min(1, minutes / target) : 0,
    isDone,
    isRunning,
    seconds,
    text: `${two(minutes)}:${two(seconds % 60)}`,
    tone: isDone ? 'good' : isRunning ? 'accent' : 'bad',
  }
}
