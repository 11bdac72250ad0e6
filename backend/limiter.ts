/** Limits how much work runs at once. The rest waits in a queue, first come, first served. */
import { Refusal } from './refusal.ts'

export class Limiter {
  private readonly queue: { size: number; enter(): void }[] = []
  private taken = 0

  /** `room` is the capacity: a number of jobs, or of bytes if each job passes its `size` in bytes. */
  constructor(private readonly room: number) {}

  get waiting(): number {
    return this.queue.length
  }

  get isEmpty(): boolean {
    return this.taken === 0
  }

  /** Runs the work once there is room for it. `isFirst` puts it at the front of the queue. */
  async run<T>(work: () => Promise<T>, { isFirst = false, size = 1 } = {}): Promise<T> {
    await new Promise<void>((enter) => {
      this.queue[isFirst ? 'unshift' : 'push']({ size, enter })
      this.letIn()
    })
    try {
      return await work()
    } finally {
      this.taken -= size
      this.letIn()
    }
  }

  private letIn() {
    for (let next = this.queue[0]; next && this.taken + next.size <= this.room; next = this.queue[0]) {
      this.queue.shift()
      this.taken += next.size
      next.enter()
    }
  }
}

/** Far more than any page sends at once. */
const MOST_WAITING = 200

export const crowded = () => new Refusal(429, 'crowded', 'יש כרגע עומס. נסה שוב בעוד רגע')

/** One limiter per person, so that nobody waits for somebody else's work. Visitors have no account (null) and no limiter. */
export class PersonalLimiters {
  private readonly limiters = new Map<string, Limiter>()

  constructor(private readonly room: number) {}

  async run<T>(person: string | null, work: () => Promise<T>, size = 1): Promise<T> {
    if (person === null) return work()
    const own = this.limiters.get(person) ?? new Limiter(this.room)
    if (own.waiting >= MOST_WAITING) throw crowded()
    this.limiters.set(person, own)
    try {
      return await own.run(work, { size })
    } finally {
      if (own.isEmpty) this.limiters.delete(person)
    }
  }
}
