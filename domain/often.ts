/** Counts how often something happens in a window of time. Each process of the server counts for itself. */
export class Often {
  private counts = new Map<string, number>()
  private since = 0

  constructor(private readonly milliseconds: number) {}

  /** One more of these. Gives how many there have been in this window. */
  count(what: string, now = Date.now()): number {
    if (now - this.since >= this.milliseconds) {
      this.counts.clear()
      this.since = now
    }
    const count = (this.counts.get(what) ?? 0) + 1
    this.counts.set(what, count)
    return count
  }
}
