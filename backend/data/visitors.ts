/**
 * Limits the queries of people whom nobody here knows: visitors who have not signed in, and accounts that belong to nobody.
 * Their pages need few, but anyone can send any number, and one mailbox is enough for any number of accounts. So each
 * kind of them shares two places, and nobody else ever waits behind them.
 */
import { cutOff } from '../body.ts'
import { TIMED_OUT } from '../database/transaction.ts'
import { Refusal } from '../refusal.ts'

/** Enough for a hundred people who each send one request after another. */
const MOST_WAITING = 1000

/** The time limit at the first place. On an idle machine, no query of these people's pages takes a tenth of it. */
const QUICK = '200ms'
const SLOW = '5s'

/**
 * Does one piece of work at a time. The newest comes next, and if too many wait, the oldest is refused. So a new request
 * waits only for the work in progress, however many others have sent before.
 */
class Place {
  private readonly waiting: { enter(): void; fail(error: Error): void }[] = []
  private isTaken = false

  /** Does nothing if the sender leaves while the work waits. */
  async run<T>(sender: AbortSignal, work: () => Promise<T>): Promise<T> {
    if (sender.aborted) throw cutOff()
    if (this.isTaken) await this.turn(sender)
    this.isTaken = true
    try {
      return await work()
    } finally {
      const next = this.waiting.pop()
      if (next) next.enter()
      else this.isTaken = false
    }
  }

  private async turn(sender: AbortSignal): Promise<void> {
    let leave = () => {}
    const turn = new Promise<void>((enter, fail) => {
      const own = { enter, fail }
      this.waiting.push(own)
      if (this.waiting.length > MOST_WAITING) this.waiting.shift()!.fail(tooMany())
      leave = () => {
        const place = this.waiting.indexOf(own)
        if (place >= 0) this.waiting.splice(place, 1)
        fail(cutOff()) // without effect if it has just entered
      }
    })
    sender.addEventListener('abort', leave)
    await turn.finally(() => sender.removeEventListener('abort', leave))
  }
}

const tooMany = () => new Refusal(429, 'too_many_visitors', 'יש כרגע הרבה מבקרים. נסה שוב בעוד רגע')

/** Work that takes longer than `QUICK` is stopped, and starts again at the other place with the time limit `SLOW`. */
export class Crowd {
  private readonly quick = new Place()
  private readonly slow = new Place()

  async run<T>(sender: AbortSignal, work: (timeLimit: string) => Promise<T>): Promise<T> {
    try {
      return await this.quick.run(sender, () => work(QUICK))
    } catch (error) {
      const { code, mustRepeat } = error as { code?: string; mustRepeat?: boolean }
      if (code !== TIMED_OUT || mustRepeat) throw error
      return this.slow.run(sender, () => work(SLOW))
    }
  }
}

export const visitors = new Crowd()
/** Visitors who ask for a self-serve track. A network can send only a few such requests, so these places stay free. */
export const applicants = new Crowd()
export const strangers = new Crowd()
