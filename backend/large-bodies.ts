/**
 * Limits how many large bodies are processed at once, because each takes several times its length in memory. Rows,
 * photos and visitors' requests have separate limits, so that photo uploads don't delay saving a plan, and visitors
 * don't delay signed-in people.
 */
import { KB, MB } from './body.ts'
import { Limiter, PersonalLimiters } from './limiter.ts'
import { Refusal } from './refusal.ts'

/** Bodies up to this many bytes never wait. */
const SMALL = 64 * KB
const MOST_WAITING = 100

export class MemoryLimit {
  private readonly all: Limiter
  private readonly people: PersonalLimiters

  /**
   * `size` is the total capacity and `share` the most that one person may use of it, both in bytes. A body longer than
   * `share` counts as `share`, or it could never start.
   */
  constructor(
    size: number,
    private readonly share: number,
  ) {
    this.all = new Limiter(size)
    this.people = new PersonalLimiters(share)
  }

  /** Runs the work, from reading the body to the answer, once there is room for a body of this length. */
  async run<T>(length: number, person: string, work: () => Promise<T>): Promise<T> {
    if (length <= SMALL) return work()
    if (this.people.waiting(person) >= MOST_WAITING) {
      throw new Refusal(429, 'crowded', 'יש כרגע עומס. נסה שוב בעוד רגע')
    }
    const size = Math.min(length, this.share)
    return this.people.run(person, () => this.all.run(work, { size }), size)
  }
}

export const rowsLimit = new MemoryLimit(64 * MB, 4 * MB)
export const photosLimit = new MemoryLimit(200 * MB, 50 * MB)
export const visitorsLimit = new MemoryLimit(24 * MB, 24 * MB)
