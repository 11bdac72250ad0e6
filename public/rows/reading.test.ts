/*
 * Checks how a record of loaded data copes with late, failed and partial answers. Many tests leave
 * requests open and answer them through `asked`, so answers can arrive in any order. Callbacks
 * that wait for the connection gather in `back` until a test runs them. Nothing is rendered:
 * calling `notes.of` stands in for a view's read, which is what starts a due reload.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Answer } from '../../backend/client/client.ts'
import { parts, reading } from './reading.ts'

const back: (() => unknown)[] = []
vi.mock('../device/connection.ts', () => ({
  whenOnline: (run: () => unknown) => back.push(run),
  backOnline: () => new Promise<void>((run) => back.push(run)),
}))
vi.mock('../ui/draw.ts', () => ({ changed() {}, update: Object.assign }))
vi.mock('../ui/toast.ts', () => ({}))
/**
 * `vi.mock` calls are moved above the other statements, and the factory below reads this mock as
 * soon as it runs, so it has to be hoisted too. `back` needs no hoisting, because it is touched
 * only when the mocked functions are called.
 */
const registerOldData = vi.hoisted(() => vi.fn())
vi.mock('../ui/old-data.ts', () => ({ registerOldData }))
beforeEach(() => {
  back.length = 0
  registerOldData.mockClear()
})

const found = (data: string[]): Answer<string[]> => ({ data, error: null })
const failed = (status: number): Answer<never> => ({ data: null, error: { code: '', message: '', status } })
/**
 * A timer fires after the pending microtasks, so by then an answer has been processed and a reload
 * queued with `queueMicrotask` has been sent.
 */
const settled = () => new Promise((done) => setTimeout(done))

/** Requests that the test answers by hand, in any order. */
function questions() {
  const asked: ((answer: Answer<string[]>) => void)[] = []
  const notes = reading((_card: object) => new Promise<Answer<string[]>>((done) => asked.push(done)))
  return { asked, notes, card: {} }
}

test('an older answer replaces neither a newer one nor a local change made since', async () => {
  const { asked, notes, card } = questions()
  void notes.load(card)
  void notes.load(card)
  asked[1]!(found(['new']))
  await settled()
  asked[0]!(found(['old']))
  await settled()
  expect(notes.of(card)).toEqual(['new'])

  void notes.load(card)
  notes.change(card, (rows) => [...rows, 'mine'])
  // The change raised the record's count from 0 to 1 after this request left, so the answer is
  // dropped and `load` sends `asked[3]` by itself.
  asked[2]!(found(['new'])) // read before the change was stored
  await settled()
  expect(notes.of(card)).toEqual(['new', 'mine'])
  asked[3]!(found(['new', 'mine', 'more']))
  await settled()
  expect(notes.of(card)).toEqual(['new', 'mine', 'more'])
  expect(notes.of({})).toBeUndefined()
})

test('whoever loads data gets the newest answer, also if another request overtook theirs', async () => {
  const { asked, notes, card } = questions()
  const load = () => [notes.load(card), notes.load(card)]
  const inTurn = load()
  asked[0]!(found(['old']))
  await settled()
  asked[1]!(found(['new']))
  expect(await Promise.all(inTurn)).toEqual([['new'], ['new']])
  const overtaken = load()
  asked[3]!(found(['newer']))
  await settled()
  // The newest request is already answered and nothing is pending, so the overtaken one resolves
  // with the stored data instead of its own.
  asked[2]!(found(['old']))
  expect(await Promise.all(overtaken)).toEqual([['newer'], ['newer']])
  const refused = load()
  asked[5]!(failed(403))
  await settled()
  // The record still holds "newer", but the newest request failed, so the overtaken load also
  // resolves with undefined rather than with data known to be old.
  asked[4]!(found(['old']))
  expect(await Promise.all(refused)).toEqual([undefined, undefined])
})

test('a view that starts a load sends one request, however often it renders', async () => {
  const { asked, notes, card } = questions()
  notes.begin(card)
  notes.begin(card)
  asked[0]!(found(['here']))
  await settled()
  notes.begin(card)
  expect([notes.of(card), asked.length]).toEqual([['here'], 1])
})

test('a load without an answer is retried when the connection is back and a view reads it; a refused one is not', async () => {
  const { asked, notes, card } = questions()
  void notes.load(card)
  asked[0]!(failed(0))
  await settled()
  expect(notes.failure(card)).toMatchObject({ status: 0 })
  // Coming back online only marks the record as due. The first read below clears the mark and
  // queues the load, so the second read adds no request.
  for (const run of back) run()
  expect(asked).toHaveLength(1)
  notes.of(card)
  notes.of(card)
  await settled()
  expect(asked).toHaveLength(2)
  asked[1]!(found(['here']))
  await settled()
  expect([notes.of(card), notes.failure(card)]).toEqual([['here'], null])

  void notes.load(card)
  asked[2]!(failed(403))
  await settled()
  // The one callback is left from the failure with status 0; the 403 registered none, and the data
  // loaded before it stays.
  expect([notes.of(card), back.length]).toEqual([['here'], 1])
})

test('a list that fails to reload stays visible, and the page says how old it is until a reload succeeds', async () => {
  // Only `Date` is faked, because `settled` needs a real `setTimeout` to resolve.
  vi.useFakeTimers({ now: 1000, toFake: ['Date'] })
  const { asked, notes, card } = questions()
  void notes.load(card)
  asked[0]!(found(['old']))
  await settled()
  notes.of(card)
  expect(registerOldData).not.toHaveBeenCalled()

  vi.setSystemTime(9000)
  void notes.load(card)
  asked[1]!(failed(503))
  await settled()
  expect(notes.of(card)).toEqual(['old'])
  const [, { readAt, reload }] = registerOldData.mock.lastCall!
  // The failed reload at 9000 leaves `readAt` at the last success.
  expect(readAt).toBe(1000)

  void reload()
  asked[2]!(found(['new']))
  await settled()
  registerOldData.mockClear()
  expect(notes.of(card)).toEqual(['new'])
  expect(registerOldData).not.toHaveBeenCalled()
  vi.useRealTimers()
})

test('a closed section whose reload lacks a part says how old that part is', async () => {
  // The order matters: the first load is whole and sets `wholeAt`, without which `gist` would
  // register nothing for the partial second load. That load still has data, the fallback "known",
  // so the record never counts as old and the note comes from the missing part alone.
  const answers = [found(['more']), failed(503), found(['more'])]
  const notes = reading(async (_card: object) => {
    const { part, gathered } = parts()
    return gathered(part('השאר', answers.shift()!, ['known']))
  })
  const card = {}
  const saysOld = async () => {
    await notes.load(card)
    registerOldData.mockClear()
    notes.gist(card, String)
    return registerOldData.mock.calls.length > 0
  }
  expect([await saysOld(), await saysOld(), await saysOld()]).toEqual([false, true, false])
})

test('data with a missing part is shown, and loaded again when the connection is back', async () => {
  const answers = [failed(0), found(['more'])]
  const notes = reading(async (_card: object) => {
    const { part, gathered } = parts()
    return gathered(['here', ...(part('השאר', answers.shift()!) ?? [])])
  })
  const card = {}
  await notes.load(card)
  expect([notes.of(card), notes.failure(card), notes.missing(card)]).toEqual([['here'], null, ['השאר']])
  for (const run of back) run()
  notes.of(card)
  await settled()
  expect([notes.of(card), notes.lastFailure(card), notes.missing(card)]).toEqual([['here', 'more'], null, []])
})

test('`answer` shares a request that is on its way, and sends a new one after a failure', async () => {
  const { asked, notes, card } = questions()
  void notes.load(card)
  const first = notes.answer(card)
  asked[0]!(failed(503))
  expect(await first).toEqual(failed(503))
  const second = notes.answer(card)
  // Overtakes the request that `second` waits for. When `asked[1]` is answered, its caller is
  // handed the pending newer request and so gets "new".
  void notes.load(card) // a newer request
  asked[1]!(found(['old']))
  asked[2]!(found(['new']))
  expect([await second, await notes.answer(card)]).toEqual([found(['new']), found(['new'])])
  expect(asked).toHaveLength(3)
})

test('`whenKnown` waits for the connection or another successful load, but gives up after a refusal', async () => {
  const { asked, notes, card } = questions()
  const known = notes.whenKnown(card)
  asked[0]!(failed(0))
  await settled()
  // Two callbacks are waiting: one marks the record as due, the other ends the pause in
  // `whenKnown`, which then sends the next request itself.
  for (const run of back.splice(0)) run()
  await settled()
  asked.at(-1)!(found(['here']))
  expect(await known).toEqual(['here'])
  const other = {}
  const loadedByOther = notes.whenKnown(other)
  asked.at(-1)!(failed(503))
  await settled()
  // No connection callback is run for this card: the successful load releases the waiting caller,
  // which then finds the data in the record.
  void notes.load(other)
  asked.at(-1)!(found(['there']))
  expect(await loadedByOther).toEqual(['there'])
  const refused = {}
  const never = notes.whenKnown(refused)
  asked.at(-1)!(failed(403))
  expect(await never).toBeUndefined()
})
