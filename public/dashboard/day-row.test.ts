/** Taps on a daily row, on slow connections and across midnight. */
import { beforeEach, expect, test, vi } from 'vitest'
import { dayRow, type Key } from './day-row.ts'

// Vitest moves these mocks above the imports, so `dayRow` is loaded with them in place.
vi.mock('../backend.ts', () => ({ sb: {} }))
vi.mock('../ui/draw.ts', () => ({ changed() {}, update: Object.assign }))
vi.mock('../ui/toast.ts', () => ({ toast() {} }))
// `back` is declared further down, which works because it is read only when `whenOnline` is
// called. There is no `within` here, so a test that calls `refresh` has to add it.
vi.mock('../device/connection.ts', () => ({
  whenOnline: (run: () => unknown) => back.push(run),
}))

/**
 * What waits for the connection to return. A test calls an entry itself to play that moment.
 */
const back: (() => unknown)[] = []
/** By date. */
const stored = new Map<string, number>()
const written: string[] = []
/**
 * The answer to both reads and writes. Anything but 200 makes them fail.
 */
let status = 200
/** Each function lets one pending write finish, oldest first. */
const underWay: (() => void)[] = []
let isSlow = false
let counted = 0

const failed = () => ({ data: null, error: { code: '', message: '', status } })

/**
 * Each row starts without a day, so its first load or tap has to read `stored`.
 */
const makeRow = () =>
  dayRow<{ steps: number }>({
    empty: { steps: 0 },
    read: async ({ date }) =>
      status === 200 ? { data: { steps: stored.get(date) ?? 0 }, error: null } : failed(),
    async write({ date }: Key, { steps }) {
      // The status is checked after the wait, and `written` grows only when a write succeeds, so
      // it lists finished writes in order.
      if (isSlow) await new Promise<void>((done) => underWay.push(done))
      if (status !== 200) return failed()
      written.push(`${date} ${steps}`)
      stored.set(date, steps)
      return { data: [{ date }], error: null }
    },
    // Clears `counted` so that it can't be added twice. The result is a new object even when
    // nothing was counted, which `dayRow` takes as a change to save.
    atDayEnd({ steps }) {
      const all = steps + counted
      counted = 0
      return { steps: all }
    },
  })
const add =
  (more: number) =>
  ({ steps }: { steps: number }) => ({ steps: steps + more })

beforeEach(() => {
  // Only the date is faked. Real timers keep running, as `vi.waitFor` needs them to poll. Months
  // count from 0, so 11 is December.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 24, 23, 50) })
  // Emptied in place, because the mocks and the row hold on to these same arrays.
  for (const list of [back, written, underWay]) list.length = 0
  stored.clear()
  status = 200
  isSlow = false
  counted = 0
})

test('nothing is written before the day has loaded, and a tap then adds to the stored values', async () => {
  stored.set('2026-12-24', 4000)
  const row = makeRow()
  status = 500
  expect(await row.change(add(1))).toBe('unread')
  expect(row.reading()).toBe('failed')
  status = 200
  // The failed load has left a retry here. Once it succeeds, the tap gives 4000 + 1, and not 1.
  await back[0]!()
  expect(await row.change(add(1))).toBe('stored')
  expect(written).toEqual(['2026-12-24 4001'])
})

test('quick taps all count: writes run one after another, and the last one stores the newest state', async () => {
  const row = makeRow()
  // With the day loaded, `change` reaches its write without waiting, so all four taps show before
  // the first write ends.
  await row.load()
  isSlow = true
  const taps = [1, 10, 100, 1000].map((more) => row.change(add(more)))
  expect(row.values()).toEqual({ steps: 1111 })
  await vi.waitFor(() => expect(underWay).toHaveLength(1), 20_000)
  underWay[0]!()
  await vi.waitFor(() => expect(underWay).toHaveLength(2), 20_000)
  expect(row.values()).toEqual({ steps: 1111 })
  // The first write took the state after one tap, so it sends 1. The other three taps only
  // replaced the newest state, which the second write sends as 1111. All four share one promise
  // and get its outcome.
  underWay[1]!()
  expect(await Promise.all(taps)).toEqual(Array(4).fill('stored'))
  expect(written).toEqual(['2026-12-24 1', '2026-12-24 1111'])
})

test('after a refused tap the row shows the stored values; after a lost answer it loads them again', async () => {
  const row = makeRow()
  await row.change(add(5))
  status = 403
  expect(await row.change(add(1))).toBe('refused')
  expect(back).toHaveLength(0)
  status = 503
  expect(await row.change(add(1))).toBe('unanswered')
  expect(row.values()).toEqual({ steps: 5 })
  status = 200
  // Plays a write that was stored although its answer got lost: 5 + 1.
  stored.set('2026-12-24', 6)
  await back[0]!()
  expect(row.values()).toEqual({ steps: 6 })
})

test('the first tap of a new day saves the old day under its date and loads the new one first', async () => {
  const row = makeRow()
  await row.change(add(5000))
  // Set only after the first load, because that also ends the row's initial, dateless day and
  // would clear the count.
  counted = 70
  stored.set('2026-12-25', 300)
  vi.setSystemTime(new Date(2026, 11, 25, 0, 5))
  expect(row.reading()).toBe('loading')
  expect(await row.change(add(1))).toBe('stored')
  expect(written).toEqual(['2026-12-24 5000', '2026-12-24 5070', '2026-12-25 301'])
})
