/**
 * Questions of people who have not signed in. Public pages need few, and anybody may ask as many as he likes: so they
 * go through a gate of their own, and whoever works here does not wait behind them.
 */
import { Refusal } from './refusal.ts'

const AT_ONCE = 2
const MOST_WAITING = 100

const waiting: (() => void)[] = []
let atWork = 0

export async function asVisitor<T>(work: () => Promise<T>): Promise<T> {
  if (waiting.length === MOST_WAITING) {
    throw new Refusal(429, 'too_many_visitors', 'יש כרגע הרבה מבקרים. נסה שוב בעוד רגע')
  }
  if (atWork === AT_ONCE) await new Promise<void>((turn) => waiting.push(turn))
  else atWork++
  try {
    return await work()
  } finally {
    const next = waiting.shift()
    if (next) next()
    else atWork--
  }
}
