/** Lets only so much work in at once. The rest waits for its turn, the longest first. */
export class Gate {
  private readonly turns: { size: number; enter(): void }[] = []
  private taken = 0

  /** `room`: how many pieces of work fit in, or how many bytes, when each tells its size. */
  constructor(private readonly room: number) {}

  get waiting(): number {
    return this.turns.length
  }

  get isEmpty(): boolean {
    return this.taken === 0
  }

  /** `isFirst`: before all who wait. */
  async pass<T>(work: () => Promise<T>, { isFirst = false, size = 1 } = {}): Promise<T> {
    await new Promise<void>((enter) => {
      this.turns[isFirst ? 'unshift' : 'push']({ size, enter })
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
    for (let next = this.turns[0]; next && this.taken + next.size <= this.room; next = this.turns[0]) {
      this.turns.shift()
      this.taken += next.size
      next.enter()
    }
  }
}

/** A gate for each person: nobody waits there behind somebody else. */
export class PersonalGates {
  private readonly gates = new Map<string, Gate>()

  constructor(private readonly room: number) {}

  /** How much of this person's work waits. */
  waiting(person: string): number {
    return this.gates.get(person)?.waiting ?? 0
  }

  async pass<T>(person: string, work: () => Promise<T>, size = 1): Promise<T> {
    const own = this.gates.get(person) ?? new Gate(this.room)
    this.gates.set(person, own)
    try {
      return await own.pass(work, { size })
    } finally {
      if (own.isEmpty) this.gates.delete(person)
    }
  }
}
