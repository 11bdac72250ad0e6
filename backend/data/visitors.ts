/**
 * Limits the queries of visitors who have not signed in. Public pages need few, but anyone can send any number. They
 * wait in a queue of their own, so that signed-in people never wait behind them.
 */
import { Limiter } from '../limiter.ts'
import { Refusal } from '../refusal.ts'

const MOST_WAITING = 100

const limiter = new Limiter(2)

export async function queueVisitor<T>(work: () => Promise<T>): Promise<T> {
  if (limiter.waiting === MOST_WAITING) {
    throw new Refusal(429, 'too_many_visitors', 'יש כרגע הרבה מבקרים. נסה שוב בעוד רגע')
  }
  return limiter.run(work)
}
