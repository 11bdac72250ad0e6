/** A part of the page whose code comes later: most visits don't need it, or not before the rest is on screen. */
import { isReachable, whenLineIsBack, within } from '../device/line.ts'
import { changed, painted } from './draw.ts'
import { loadFailed, loading } from './loading.ts'
import { toast } from './toast.ts'

/** Code that did not come. Where a press asked for it and nobody minds, the button would do nothing, without a word. */
const missed = new WeakSet<object>()
globalThis.addEventListener?.('vite:preloadError', (event) => {
  missed.add((event as Event & { payload: object }).payload)
})
globalThis.addEventListener?.('unhandledrejection', ({ reason }) => {
  if (reason instanceof Error && missed.has(reason))
    toast('החלק הזה לא נטען. בדוק את החיבור לאינטרנט ונסה שוב.', 'err', { seconds: 4 })
})

/** In seconds. */
const PATIENCE = 30

/** Code that is fetched when it is first asked for, and again when the line is back. */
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
    hasFailed = !(await within(PATIENCE, arriving)) // one that hangs may still come
    if (hasFailed) whenLineIsBack(again)
    changed()
  }

  /** Once: after a failure, the line or a press asks again. */
  function fetch(): Promise<void> {
    fetching ??= arrive()
    return fetching
  }

  function again(): Promise<void> {
    if (!found) fetching = arrive()
    return fetch()
  }

  /** A page that was open while the system was renewed asks for files that are gone: a new one finds them. */
  async function retry(): Promise<void> {
    await again()
    if (!found && (await isReachable())) location.reload()
  }

  return {
    fetch,
    /** Undefined until it has come. */
    found: () => found,
    /** What stands in its place until then. Whoever looks has asked for it, and sees that it comes before it is fetched. */
    waiting(): unknown {
      if (!fetching) void painted().then(fetch)
      return hasFailed ? loadFailed(retry, 'החלק הזה לא נטען') : loading()
    },
  }
}

interface Later<Of extends unknown[]> {
  /** Says that it loads, or that it did not, until the part is there to draw itself. */
  (...of: Of): unknown
  /** Fetches it now, before anybody asks for it. */
  ahead(): void
}

export function later<Of extends unknown[]>(load: () => Promise<(...of: Of) => unknown>): Later<Of> {
  const code = comingCode(load)
  const shown = (...of: Of): unknown => {
    const view = code.found()
    return view ? view(...of) : code.waiting()
  }
  return Object.assign(shown, { ahead: () => void code.fetch() })
}
