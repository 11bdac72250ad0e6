/** Lets so many pieces of work in at once. The others wait for their turn, the longest first. */
export class Gate {
  private readonly turns: (() => void)[] = []
  private atWork = 0

  constructor(private readonly atOnce: number) {}

  get waiting(): number {
    return this.turns.length
  }

  /** `isFirst`: before all who wait. */
  async pass<T>(work: () => Promise<T>, isFirst = false): Promise<T> {
    if (this.atWork === this.atOnce) {
      await new Promise<void>((turn) => (isFirst ? this.turns.unshift(turn) : this.turns.push(turn)))
    } else this.atWork++
    try {
      return await work()
    } finally {
      const next = this.turns.shift()
      if (next) next()
      else this.atWork--
    }
  }
}
