import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Answer, Failure } from '../../backend/client/client.ts'
import { holds, storeRow } from './latest.ts'

interface Row {
  email: string
  goal: string
  weight?: number
  updated_at: string
}

/** The one row of the table, if there is one. */
let row: Row | null
/** What becomes of a change: it is stored; it is, but its answer gets lost; the row rules refuse it. */
let change: 'stored' | 'unanswered' | 'refused'

/** The database's clock and the phone's are hours apart. */
const databaseTime = () => new Date(Date.now() + 5 * 60 * 60_000).toISOString()

const found = <T>(data: T): Answer<T> => ({ data, error: null })
const failed = (code: string, status: number): { data: null; error: Failure } => ({
  data: null,
  error: { code, message: '', status },
})

function write(values: Partial<Row>): Answer<Row[]> {
  if (change === 'refused') return found([])
  later(0.001) // no two states have the same time
  row = { ...(row as Row), ...values, updated_at: databaseTime() }
  return change === 'unanswered' ? failed('', 0) : found([row])
}

/** A question about the rows with these values. */
function question(answer: (isMeant: boolean) => Answer<unknown>) {
  const wanted: Partial<Row> = {}
  const isMeant = () => row !== null && holds(row, wanted)
  const asked = {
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
      insert: (values: Row) => question(() => (row ? failed('23505', 409) : write(values))),
    }),
    rpc: async () => found(databaseTime()),
  },
}))

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  row = { email: 'dana', goal: 'חיטוב', updated_at: databaseTime() }
  change = 'stored'
})
afterEach(() => void vi.useRealTimers())

const later = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000)
const store = (goal: string, known: Parameters<typeof storeRow<'clients'>>[3]) =>
  storeRow('clients', { email: 'dana' }, { goal }, known)

test('a fresh press replaces what somebody else saved and this page has not seen', async () => {
  const follows = row
  later(60)
  write({ goal: 'מסה', weight: 70 })
  later(60)
  expect((await store('כוח', { follows })).error).toBeNull()
  expect(row).toMatchObject({ goal: 'כוח', weight: 70 })

  const pressed = Date.now()
  later(0.5)
  write({ goal: 'מסה' }) // as good as at once: the one that arrives last stays
  await store('חיטוב', { follows, pressed })
  expect(row!.goal).toBe('חיטוב')
})

test('a press that hung replaces nothing newer, and its person hears what is stored', async () => {
  const [follows, pressed, newer] = [row, Date.now(), vi.fn()]
  later(60)
  write({ goal: 'מסה' })
  later(60)
  expect((await store('כוח', { follows, pressed, newer })).error).toMatchObject({ status: 409 })
  expect(row!.goal).toBe('מסה')
  expect(newer).toHaveBeenCalledWith(row)
})

test('a press that hung counts where it came after the other save, or that one changed other columns', async () => {
  const follows = row
  later(60)
  write({ goal: 'מסה' })
  later(60)
  const pressed = Date.now()
  later(60)
  await store('כוח', { follows, pressed })
  expect(row!.goal).toBe('כוח')

  const seen = row
  write({ weight: 70 })
  later(60)
  await store('חיטוב', { follows: seen, pressed })
  expect(row).toMatchObject({ goal: 'חיטוב', weight: 70 })
})

test('after a lost answer, what this page stored itself is no news to it', async () => {
  const [follows, pressed] = [row, Date.now()]
  later(5)
  change = 'unanswered'
  expect((await store('מסה', { follows, pressed })).error).toMatchObject({ status: 0 })
  later(60)
  change = 'stored'
  expect((await store('כוח', { follows, pressed })).error).toBeNull()
  expect(row!.goal).toBe('כוח')
})

test('a change that the rules refuse comes back without a row', async () => {
  change = 'refused'
  expect(await store('כוח', { follows: row })).toEqual(found([]))
  later(60)
  expect(await store('כוח', { follows: { updated_at: databaseTime() } })).toEqual(found([]))
})

test('a row that is gone stays gone, and a first row is made once by two devices', async () => {
  const follows = row
  row = null
  expect(await store('כוח', { follows })).toEqual(found([]))
  expect(row).toBeNull()

  await store('מסה', { first: { weight: 70 } as object })
  await store('כוח', { first: { weight: 0 } as object })
  expect(row).toMatchObject({ email: 'dana', goal: 'כוח', weight: 70 })
})

test('a row that is no longer what it was stays as it is', async () => {
  const follows = row
  write({ goal: 'מסה' })
  expect(await store('כוח', { follows, isStill: ({ goal }) => goal === 'חיטוב' })).toEqual(found([]))
  expect(row!.goal).toBe('מסה')
})

test('documents are the same in any order of their keys, lists only in theirs', () => {
  const plan = { days: [{ title: 'א', sets: 3 }, { title: 'ב' }] }
  expect(
    holds(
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
  expect(holds({ plan }, { plan: { days: [{ title: 'ב' }, { title: 'א', sets: 3 }] } })).toBe(false)
  expect(holds({ plan }, { plan: { days: [{ title: 'א', sets: 3 }] } })).toBe(false)
})
