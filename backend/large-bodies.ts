/**
 * Large bodies wait for their turn: parsed and passed on, each takes several times its length in memory. What wants
 * the memory for different things has a room of its own, so that long uploads hold up no saved plan, and visitors
 * nobody else.
 */
import { KB, MB } from './body.ts'
import { Refusal } from './data/refusal.ts'
import { Gate, PersonalGates } from './gate.ts'

/** Bodies up to this length never wait. */
const SMALL = 64 * KB
const MOST_WAITING = 100

export class Room {
  private readonly all: Gate
  private readonly people: PersonalGates

  /** In bytes: what fits in at once, and how much of it one person may take. A longer body counts as no more than that. */
  constructor(
    size: number,
    private readonly share: number,
  ) {
    this.all = new Gate(size)
    this.people = new PersonalGates(share)
  }

  /** Does the work, from reading the body to the answer, once there is room for a body of this length. */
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
