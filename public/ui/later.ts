/** Loads the code of a view on first use, for parts of a page that most visits don't need, or not at once. */
import { isReachable, whenOnline, within } from '../device/connection.ts'
import { changed, painted } from './draw.ts'
import { loadFailed, loading } from './loading.ts'
import { toast } from './toast.ts'

/**
 * Errors of code that failed to load. If the click handler that needed the code doesn't catch the error, the user sees
 * a toast: otherwise the button would silently do nothing.
 */
const missed = new WeakSet<object>()
globalThis.addEventListener?.('vite:preloadError', (event) => {
  missed.add((event as Event & { payload: object }).payload)
})
globalThis.addEventListener?.('unhandledrejection', ({ reason }) => {
  if (reason instanceof Error && missed.has(reason))
    toast('החלק הזה לא נטען. בדוק את החיבור לאינטרנט ונסה שוב.', 'err', { seconds: 4 })
})

/** How long code may load before it counts as failed, in seconds. */
const TIMEOUT = 30

/** Fetches code on first use, and retries when the connection is back. */
export function comingCode<Found>(load: () => Promise<Found>) {
  let found: Found | undefined
  let fetching: Promise<void> | null = null
  let hasFailed = false

  async function arrive(): Promise<void> {
    const arriving = load().then(
      (code) => {
        found = code
        changed()
        return true
      },
      () => false,
    )
    hasFailed = !(await within(TIMEOUT, arriving)) // a request that hangs may still succeed
    if (hasFailed) whenOnline(again)
    changed()
  }

  /** Starts only the first attempt. After a failure, the returning connection or the retry button starts the next. */
  function fetch(): Promise<void> {
    fetching ??= arrive()
    return fetching
  }

  function again(): Promise<void> {
    if (!found) fetching = arrive()
    return fetch()
  }

  /** A page that was open during a deployment asks for files that no longer exist. Reloading it fixes that. */
  async function retry(): Promise<void> {
    await again()
    if (!found && (await isReachable())) location.reload()
  }

  return {
    fetch,
    /** The code, or undefined until it has loaded. */
    found: () => found,
    /** Renders the loading or failed state, and starts the fetch. The loading state is painted first. */
    waiting(): unknown {
      if (!fetching) void painted().then(fetch)
      return hasFailed ? loadFailed(retry, 'החלק הזה לא נטען') : loading()
    },
  }
}

interface Later<Of extends unknown[]> {
  /** Renders the view, or its loading or failed state until the code is there. */
  (...of: Of): unknown
  /** Fetches the code before the view is needed. */
  preload(): void
}

export function later<Of extends unknown[]>(load: () => Promise<(...of: Of) => unknown>): Later<Of> {
  const code = comingCode(load)
  const shown = (...of: Of): unknown => {
    const view = code.found()
    return view ? view(...of) : code.waiting()
  }
  return Object.assign(shown, { preload: () => void code.fetch() })
}
