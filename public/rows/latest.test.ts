/*
 * Checks `storeRow` and `hasValues` against a single row in memory that plays the whole table.
 * `change` decides how a write ends, and the faked clock moves only through `later`, so each test
 * lays out its own timeline of presses and versions. The database's clock runs five hours ahead,
 * so a raw `pressed` can't be compared with `updated_at`. Both variables are set again before each
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Answer, Failure } from '../../backend/client/client.ts'
import { hasValues, storeRow } from './latest.ts'

interface Row {
  email: string
  goal: string
  weight?: number
  updated_at: string
}

/** The table's only row, or null. */
let row: Row | null
/** What happens to a change: it is stored; it is stored, but the answer gets lost; or the row rules refuse it. */
let change: 'stored' | 'unanswered' | 'refused'

/** The database's clock and the phone's are hours apart. */
const databaseTime = () => new Date(Date.now() + 5 * 60 * 60_000).toISOString()

const found = <T>(data: T): Answer<T> => ({ data, error: null })
const failed = (code: string, status: number): { data: null; error: Failure } => ({
  data: null,
  error: { code, message: '', status },
})

/**
 * A refusal returns before the clock or the row is touched. An unanswered change is stored first
 * and only then reported with status 0, which `isTemporary` takes for a missing answer.
 */
function write(values: Partial<Row>): Answer<Row[]> {
  if (change === 'refused') return found([])
  // This is one millisecond, the smallest step that `toISOString` shows.
  later(0.001) // no two versions may have the same time
  row = { ...(row as Row), ...values, updated_at: databaseTime() }
  return change === 'unanswered' ? failed('', 0) : found([row])
}

/** A fake query: `eq` collects the values that the row must have. */
function question(answer: (isMeant: boolean) => Answer<unknown>) {
  const wanted: Partial<Row> = {}
  // Evaluated only when the answer is asked for, so filters that are added after `update()` still
  // count. A missing row never matches.
  const isMeant = () => row !== null && hasValues(row, wanted)
  const asked = {
    // `Object.assign` returns an object, which is truthy, so the expression always yields `asked`
    // for the next call in the chain.
    eq: (name: string, value: string) => Object.assign(wanted, { [name]: value }) && asked,
    returning: async () => answer(isMeant()),
    maybeOne: async () => answer(isMeant()),
  }
  return asked
}

vi.mock('../ui/toast.ts', () => ({}))
vi.mock('../backend.ts', () => ({
  sb: {
    from: () => ({
      select: () => question((isMeant) => found(isMeant ? row : null)),
      update: (values: Partial<Row>) => question((isMeant) => (isMeant ? write(values) : found([]))),
      // An insert ignores the filters: an existing row gives the unique violation that
      // `isThereAlready` recognizes.
      insert: (values: Row) => question(() => (row ? failed('23505', 409) : write(values))),
    }),
    rpc: async () => found(databaseTime()),
  },
}))

beforeEach(() => {
  // Only `Date` is faked; real timers keep running.
  vi.useFakeTimers({ toFake: ['Date'] })
  row = { email: 'dana', goal: 'חיטוב', updated_at: databaseTime() }
  change = 'stored'
})
afterEach(() => void vi.useRealTimers())

const later = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000)
const store = (goal: string, known: Parameters<typeof storeRow<'clients'>>[3]) =>
  storeRow('clients', { email: 'dana' }, { goal }, known)

test('a fresh save overwrites a change by somebody else that this page has not seen', async () => {
  const follows = row
  later(60)
  write({ goal: 'מסה', weight: 70 })
  later(60)
  // Without `pressed`, the press counts as made now, a minute after the other write. Only `goal`
  // is sent, so weight 70 must survive.
  expect((await store('כוח', { follows })).error).toBeNull()
  expect(row).toMatchObject({ goal: 'כוח', weight: 70 })

  const pressed = Date.now()
  later(0.5)
  write({ goal: 'מסה' }) // practically simultaneous: the last to arrive wins
  await store('חיטוב', { follows, pressed })
  expect(row!.goal).toBe('חיטוב')
})

test('a delayed save never overwrites a newer one, and its caller gets the stored row', async () => {
  // The press is at 0 s, the other write at 60 s, and the save goes out at 120 s. So the stored
  // version is a minute newer than the press.
  const [follows, pressed, newer] = [row, Date.now(), vi.fn()]
  later(60)
  write({ goal: 'מסה' })
  later(60)
  expect((await store('כוח', { follows, pressed, newer })).error).toMatchObject({ status: 409 })
  expect(row!.goal).toBe('מסה')
  expect(newer).toHaveBeenCalledWith(row)
})

test('a delayed save is stored if it was pressed after the other one, or if that one changed other columns', async () => {
  const follows = row
  later(60)
  write({ goal: 'מסה' })
  later(60)
  const pressed = Date.now()
  later(60)
  // The other write was at 60 s, the press at 120 s and the save at 180 s: the press is newer,
  // although it follows the old version.
  await store('כוח', { follows, pressed })
  expect(row!.goal).toBe('כוח')

  const seen = row
  write({ weight: 70 })
  later(60)
  // The weight was stored after the press, but `goal` is still the one in `seen`, so nothing newer
  // would be lost.
  await store('חיטוב', { follows: seen, pressed })
  expect(row).toMatchObject({ goal: 'חיטוב', weight: 70 })
})

test('after a lost answer, a page does not mistake its own save for a newer one', async () => {
  const [follows, pressed] = [row, Date.now()]
  later(5)
  change = 'unanswered'
  expect((await store('מסה', { follows, pressed })).error).toMatchObject({ status: 0 })
  later(60)
  change = 'stored'
  // The stored version is 5 s newer than the press, but its goal is the one that this page sent
  // without getting an answer. That memory outlives a test, as it is kept by table and key; a save
  // that ends without an error clears it.
  expect((await store('כוח', { follows, pressed })).error).toBeNull()
  expect(row!.goal).toBe('כוח')
})

test('a change that the row rules refuse returns no row', async () => {
  change = 'refused'
  expect(await store('כוח', { follows: row })).toEqual(found([]))
  later(60)
  // The followed version differs from the stored one here, but the row is older than the press. So
  // the answer must stay a refusal and not become a conflict.
  expect(await store('כוח', { follows: { updated_at: databaseTime() } })).toEqual(found([]))
})

test('a deleted row is not created again, and two devices create a first row only once', async () => {
  const follows = row
  row = null
  // Without `ifNew`, a missing row must stay missing.
  expect(await store('כוח', { follows })).toEqual(found([]))
  expect(row).toBeNull()

  await store('מסה', { ifNew: { weight: 70 } as object })
  // The row exists by now, so the weight 0 meant for a new one must not replace 70.
  await store('כוח', { ifNew: { weight: 0 } as object })
  expect(row).toMatchObject({ email: 'dana', goal: 'כוח', weight: 70 })
})

test('a row that no longer passes `isStill` is left unchanged', async () => {
  const follows = row
  write({ goal: 'מסה' })
  expect(await store('כוח', { follows, isStill: ({ goal }) => goal === 'חיטוב' })).toEqual(found([]))
  expect(row!.goal).toBe('מסה')
})

test('documents are equal in any order of their keys, lists only in the same order', () => {
  const plan = { days: [{ title: 'א', sets: 3 }, { title: 'ב' }] }
  // The first day has its keys swapped and the second an undefined note; neither may count as a
  // difference.
  expect(
    hasValues(
      { plan },
      {
        plan: {
          days: [
            { sets: 3, title: 'א' },
            { title: 'ב', note: undefined },
          ],
        },
      },
    ),
  ).toBe(true)
  expect(hasValues({ plan }, { plan: { days: [{ title: 'ב' }, { title: 'א', sets: 3 }] } })).toBe(false)
  // A row may have more columns than were sent, but a list inside a document must have the same
  // length.
  expect(hasValues({ plan }, { plan: { days: [{ title: 'א', sets: 3 }] } })).toBe(false)
})
