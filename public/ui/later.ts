/** A part of the page whose code comes later: most visits don't need it, or not before the rest is on screen. */
import type { TemplateResult } from 'lit-html'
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

export function later<Of extends unknown[]>(load: () => Promise<(...of: Of) => unknown>): Later<Of> {
  let view: ((...of: Of) => unknown) | undefined
  let state: 'none' | 'loading' | 'failed' = 'none'

  async function fetch(): Promise<void> {
    state = 'loading'
    try {
      view = await load()
    } catch {
      state = 'failed'
    }
    changed()
  }

  const shown = (...of: Of): unknown => {
    if (view) return view(...of)
    if (state === 'none') void fetch()
    return state === 'failed' ? missing() : loading()
  }
  /** A page that was open while the system was renewed asks for files that are gone: a new one finds them. */
  const missing = (): TemplateResult => loadFailed(() => (navigator.onLine ? location.reload() : fetch()))

  return Object.assign(shown, {
    ahead: () => {
      if (state === 'none') void fetch()
    },
  })
}
