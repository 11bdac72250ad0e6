/**
 * A line that comes and goes. On a dead one a question is not refused: it hangs for minutes, and the browser goes
 * on believing that it is online.
 */
import { settings } from '../settings.ts'

/** What `work` gives, or null when that takes longer. It goes on meanwhile: what it stores may still be stored. */
export function within<T>(seconds: number, work: PromiseLike<T>): Promise<T | null> {
  let timer: ReturnType<typeof setTimeout>
  const late = new Promise<null>((done) => {
    timer = setTimeout(done, seconds * 1000, null)
  })
  return Promise.race([work, late]).finally(() => clearTimeout(timer))
}

const SOON = 15_000
const LONGEST = 60_000

const waiting = new Set<() => unknown>()
let timer: ReturnType<typeof setTimeout> | undefined
/** Grows from one question to the next: a server in trouble is not asked by everybody all the time. */
let pause = SOON
let lastAsked = 0

/** Runs something once, when the server can be reached again. Returns what calls it off. */
export function whenLineIsBack(run: () => unknown): () => void {
  if (!waiting.size) {
    if (Date.now() - lastAsked > 2 * LONGEST) pause = SOON
    addEventListener('online', ask)
    document.addEventListener('visibilitychange', ask)
  }
  waiting.add(run)
  askLater()
  return () => {
    waiting.delete(run)
    rest()
  }
}

/** The same, to wait for. */
export const lineIsBack = (): Promise<void> => new Promise((done) => void whenLineIsBack(done))

async function ask(): Promise<void> {
  pause = Math.min(2 * pause, LONGEST)
  lastAsked = Date.now()
  if (document.hidden || !(await isReachable())) return askLater()
  const back = [...waiting]
  waiting.clear()
  rest()
  for (const run of back) run()
}

/** Asked now, whatever the browser believes. */
export const isReachable = async (): Promise<boolean> =>
  !!(await within(
    5,
    fetch(`${settings.backendUrl}/health`, { mode: 'no-cors', cache: 'no-store' }).then(
      ({ ok, type }) => ok || type === 'opaque',
      () => false,
    ),
  ))

function askLater(): void {
  clearTimeout(timer)
  if (waiting.size) timer = setTimeout(ask, pause)
}

function rest(): void {
  if (waiting.size) return
  clearTimeout(timer)
  removeEventListener('online', ask)
  document.removeEventListener('visibilitychange', ask)
}
