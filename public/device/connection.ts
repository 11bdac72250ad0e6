/**
 * Copes with a connection that comes and goes. On a dead connection a request doesn't fail: it hangs for minutes, while
 * the browser still reports that it is online.
 */
import { settings } from '../settings.ts'

/** Returns the result of `work`, or null after `seconds`. It doesn't cancel `work`, which may still store something. */
export function within<T>(seconds: number, work: PromiseLike<T>): Promise<T | null> {
  let timer: ReturnType<typeof setTimeout>
  const late = new Promise<null>((done) => {
    timer = setTimeout(done, seconds * 1000, null)
  })
  return Promise.race([work, late]).finally(() => clearTimeout(timer))
}

/** The first and the longest pause between two checks, in ms. */
const SOON = 15_000
const LONGEST = 60_000

const waiting = new Set<() => unknown>()
let timer: ReturnType<typeof setTimeout> | undefined
/** The pause until the next check. It grows, so that open pages don't flood a server in trouble with requests. */
let pause = SOON
let lastAsked = 0

/** Calls `run` once, when the server can be reached again. Returns a function that cancels it. */
export function whenOnline(run: () => unknown): () => void {
  if (!waiting.size) {
    if (Date.now() - lastAsked > 2 * LONGEST) pause = SOON
    addEventListener('online', ask)
    document.addEventListener('visibilitychange', ask)
  }
  waiting.add(run)
  askLater()
  return () => {
    waiting.delete(run)
    stopChecking()
  }
}

/** Resolves when the server can be reached again. */
export const backOnline = (): Promise<void> => new Promise((done) => void whenOnline(done))

async function ask(): Promise<void> {
  pause = Math.min(2 * pause, LONGEST)
  lastAsked = Date.now()
  if (document.hidden || !(await isReachable())) return askLater()
  const back = [...waiting]
  waiting.clear()
  stopChecking()
  for (const run of back) run()
}

/** Sends a request to find out, because the browser's own online state is unreliable. */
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

function stopChecking(): void {
  if (waiting.size) return
  clearTimeout(timer)
  removeEventListener('online', ask)
  document.removeEventListener('visibilitychange', ask)
}
