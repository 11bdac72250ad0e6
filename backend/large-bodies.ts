/**
 * Limits how many large bodies are processed at once, because each takes several times its length in memory. Rows,
 * photos and visitors' requests have separate limits, so that photo uploads don't delay saving a plan, and visitors
 * don't delay signed-in people.
 */
import { KB, MB } from './body.ts'
import { Gate, PersonalGates } from './gate.ts'
import { Refusal } from './refusal.ts'

/** Bodies up to this many bytes never wait. */
const SMALL = 64 * KB
const MOST_WAITING = 100

export class Room {
  private readonly all: Gate
  private readonly people: PersonalGates

  /**
   * `size` is the total capacity and `share` the most that one person may use of it, both in bytes. A body longer than
   * `share` counts as `share`, or it could never start.
   */
  constructor(
    size: number,
    private readonly share: number,
  ) {
    this.all = new Gate(size)
    this.people = new PersonalGates(share)
  }

  /** Runs the work, from reading the body to the answer, once there is room for a body of this length. */
  async take<T>(length: number, person: string, work: () => Promise<T>): Promise<T> {
    if (length <= SMALL) return work()
    if (this.people.waiting(person) >= MOST_WAITING) {
      throw new Refusal(429, 'crowded', 'יש כרגע עומס. נסה שוב בעוד רגע')
    }
    const size = Math.min(length, this.share)
    return this.people.pass(person, () => this.all.pass(work, { size }), size)
  }
}

export const rowsRoom = new Room(64 * MB, 4 * MB)
export const photosRoom = new Room(200 * MB, 50 * MB)
export const visitorsRoom = new Room(24 * MB, 24 * MB)
