/** What the clock shows now, on the home screen and on its card. */
import { cardioIsRunning, cardioSec, cardioTarget } from './clock.ts'

export interface Figures {
  minutes: number
  target: number
  /** From 0 to 1. */
  share: number
  isDone: boolean
  isRunning: boolean
  seconds: number
  /** "75:05": minutes are not wrapped. */
  text: string
  tone: 'good' | 'accent' | 'bad'
}

export function cardioFigures(): Figures {
  const seconds = cardioSec()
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
