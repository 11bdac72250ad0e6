/** A part of the page whose code comes later: most visits don't need it, or not before the rest is on screen. */
import { isReachable, whenLineIsBack, within } from '../device/line.ts'
import { changed } from './draw.ts'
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

interface Later<Of extends unknown[]> {
  /** Says that it loads, or that it did not, until the part is there to draw itself. */
  (...of: Of): unknown
  /** Fetches it now, before anybody asks for it. */
  ahead(): void
}

/** In seconds. */
const PATIENCE = 30

export function later<Of extends unknown[]>(load: () => Promise<(...of: Of) => unknown>): Later<Of> {
  let view: ((...of: Of) => unknown) | undefined
  /** At first, and again when the line is back: fetched as soon as somebody looks. */
  let isDue = true
  let hasFailed = false

  async function fetch(): Promise<void> {
    isDue = false
    const arriving = load().then(
      (found) => {
        view = found
        changed()
        return true
      },
      () => false,
    )
    hasFailed = !(await within(PATIENCE, arriving)) // one that hangs may still come
    if (hasFailed)
      whenLineIsBack(() => {
        isDue = true
        changed()
      })
    changed()
  }

  /** A page that was open while the system was renewed asks for files that are gone: a new one finds them. */
  async function retry(): Promise<void> {
    await fetch()
    if (!view && (await isReachable())) location.reload()
  }

  const shown = (...of: Of): unknown => {
    if (view) return view(...of)
    if (isDue) void fetch()
    return hasFailed ? loadFailed(retry) : loading()
  }

  return Object.assign(shown, {
    ahead: () => {
      if (isDue) void fetch()
    },
  })
}
