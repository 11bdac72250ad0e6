/** Counts events in a fixed time window. Each server process keeps its own counts. */
export class EventCounter {
  private counts = new Map<string, number>()
  private since = 0

  constructor(private readonly milliseconds: number) {}

  /** Counts one more event of this kind and returns their number in the current window. */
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
