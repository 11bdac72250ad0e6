/**
 * Runs low-priority loads, three at a time. The coach's panel sends dozens of requests while it opens, and a slow
 * database should answer the list of trainees first.
 */
const LOAD_CONCURRENCY = 3

const waiting: (() => Promise<void>)[] = []
let running = 0

/** Resolves with the job's result, or with undefined if it failed. Never rejects. */
export function queueLoad<T>(job: () => T | Promise<T>): Promise<T | undefined> {
  return new Promise((done) => {
    waiting.push(async () => {
      try {
        done(await job())
      } catch {
        done(undefined)
      }
    })
    pump()
  })
}

function pump(): void {
  while (running < LOAD_CONCURRENCY && waiting.length) {
    const job = waiting.shift()!
    running += 1
    void Promise.resolve()
      .then(job)
      .then(() => {
        running -= 1
        pump()
      })
  }
}
