/*
 * Runs `onBack` against a fake history, without a browser. `open` stubs the globals and then
 * imports a fresh `back.ts`, whose popstate listener the fake calls after each step. The tests
 * press Back with `history.go(-1)` and check which entries and dialogs remain.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/** A fake browser history: a step back takes time, and fires an event when it is done. */
function fakeHistory(entries: unknown[] = [{ page: 'card' }]) {
  let at = entries.length - 1
  const listeners: ((event: object) => void)[] = []
  const pageHeard: unknown[] = []
  const history = {
    get state() {
      return entries[at]
    },
    get entriesBehind() {
      return at
    },
    pageHeard,
    pushState(state: unknown) {
      // Drops the entries ahead of the current one, as a browser does.
      entries.splice(++at, entries.length, state)
    },
    back: () => history.go(-1),
    async go(by: number) {
      if (!entries[at + by]) return
      await new Promise((done) => setTimeout(done, 5))
      at += by
      let stopped = false
      const event = {
        state: entries[at],
        stopImmediatePropagation: () => {
          stopped = true
        },
      }
      for (const hear of listeners) hear(event)
      if (!stopped) pageHeard.push(entries[at])
    },
  }
  vi.stubGlobal('history', history)
  vi.stubGlobal('addEventListener', (_: string, hear: (event: object) => void) => listeners.push(hear))
  return history
}

let history: ReturnType<typeof fakeHistory>
let onBack: typeof import('./back.ts').onBack
/**
 * Leaves time for several steps of 5 ms, but ends before the 500 ms timeout in `back.ts`, so
 * popstate must do the work.
 */
const settled = () => new Promise((done) => setTimeout(done, 40))

async function open(entries?: unknown[]) {
  // `back.ts` keeps its state in module variables and reads `history.state` while loading, so each
  // test needs a new import after the stubs.
  vi.resetModules()
  history = fakeHistory(entries)
  ;({ onBack } = await import('./back.ts'))
}

beforeEach(() => open())

test('Back closes only the topmost dialog, and the page gets no event', async () => {
  const closed: string[] = []
  onBack(() => closed.push('sheet'))
  onBack(() => closed.push('question'))
  await history.go(-1)
  expect(closed).toEqual(['question'])
  await history.go(-1)
  expect(closed).toEqual(['question', 'sheet'])
  expect(history.pageHeard).toEqual([])
  expect(history.state).toEqual({ page: 'card' })
})

test('a dialog that refuses to close keeps its history entry, even if it asks a question first', async () => {
  let asked = 0
  onBack(async () => {
    asked += 1
    // The refusing dialog is already off the list, so the question takes depth 1. The dialog gets
    // a new entry only after `false`.
    await onBack(() => {})() // a question opens above it and is answered
    return false
  })
  await history.go(-1)
  await settled()
  expect(history.entriesBehind).toBe(1)
  await history.go(-1)
  expect(asked).toBe(2)
})

test('a dialog closed by a button removes its history entry before its promise resolves', async () => {
  const end = onBack(() => {})
  await end()
  expect(history.entriesBehind).toBe(0)
})

test('when one dialog closes and the next opens at once, Back closes only the next', async () => {
  const close = vi.fn()
  onBack(() => {})()
  // The first dialog's step back is still pending, so the new entry is pushed only after popstate.
  onBack(close)
  await settled()
  expect(history.entriesBehind).toBe(1)
  await history.go(-1)
  expect(close).toHaveBeenCalledOnce()
  expect(history.entriesBehind).toBe(0)
})

test('after a reload no dialog is open, and the first press of Back leaves the page', async () => {
  // Depth starts at 2. The press lands on layer 1, then `back.ts` steps to the card and on to the
  // list.
  await open([{ page: 'list' }, { page: 'card' }, { page: 'card', layers: 1 }, { page: 'card', layers: 2 }])
  await history.go(-1)
  await settled()
  expect(history.state).toEqual({ page: 'list' })
})
