/** Saving logged foods over a connection that loses requests and answers. */
import { beforeEach, expect, test, vi } from 'vitest'
import { foodRows, type NewFood, setRows } from './rows.ts'
import { addFood, removeFoods, sendUnsaved } from './save.ts'

type Line = 'works' | 'loses the answer' | 'is dead' | 'refuses' | 'is slow'
let line: Line = 'works'
/**
 * The keys of the rows on the pretended server. As a set, it counts a row that is sent twice once.
 */
const stored = new Set<string>()
const toasts: string[] = []
/**
 * Lets the latest slow request go on. Another slow request overwrites it, so tests copy it first.
 */
let arrive: () => void
let daysAhead = 0

const failed = (status: number) => ({ data: null, error: { code: '', message: 'לא מורשה', status } })

vi.mock('../../../ui/draw.ts', () => ({ changed() {} }))
vi.mock('../../../ui/toast.ts', () => ({ toast: (text: string) => toasts.push(text) }))
vi.mock('../../../device/connection.ts', () => ({
  // Never reports a return of the connection, so the tests call `sendUnsaved` themselves. `within`
  // ignores the requested time and gives up with null after 20 ms.
  whenOnline: () => () => {},
  within: (_: number, work: Promise<unknown>) =>
    Promise.race([work, new Promise((done) => setTimeout(done, 20, null))]),
}))
// Vitest moves these mocks above the imports, so the factories may touch `line` and `stored` only
// inside functions that run later.
vi.mock('../../../backend.ts', () => {
  const change = async <T>(work: () => T) => {
    if (line === 'is dead') return failed(0)
    if (line === 'refuses') return failed(403)
    if (line === 'is slow')
      await new Promise<void>((done) => {
        arrive = done
      })
    const data = work()
    // The work is already done here: the server has the row, though the caller sees a failure.
    // With a dead line nothing was done.
    return line === 'loses the answer' ? failed(0) : { data, error: null }
  }
  const table = {
    select: () => ({ eq: () => ({ limit: () => change(() => []) }) }),
    insert: (rows: { entry: string }[]) => ({
      returning: () =>
        change(() =>
          rows.map((row) => {
            stored.add(row.entry)
            return { ...row, id: stored.size }
          }),
        ),
    }),
    delete: () => ({
      eq: () => ({
        any: ([, , entries]: [string, string, string[]]) =>
          change(() => {
            for (const entry of entries) stored.delete(entry)
          }),
        // Deleting by three conditions stands for a whole meal. It empties the set, which is
        // enough while a test stores just that meal.
        eq: () => ({ eq: () => change(() => stored.clear()) }),
      }),
    }),
  }
  return { sb: { from: () => table } }
})

vi.mock('../../../../backend/client/client.ts', async (original) => ({
  ...(await original<object>()),
  // The server's clock runs `daysAhead` days behind the device's; 86,400,000 ms are one day.
  serverTime: (time: number) => new Date(time - daysAhead * 86_400_000).toISOString(),
}))

const date = '2026-12-25'
/**
 * Has no `entry`, so each time it is added it becomes a row with a key of its own.
 */
const egg: NewFood = {
  log_date: date,
  meal_type: 'בוקר',
  food_name: 'ביצה',
  grams: 60,
  calories: 86,
  protein: 7.5,
  carbs: 0.5,
  fat: 5.7,
}
const states = () => foodRows(date).map(({ state }) => state)

beforeEach(() => {
  // The list in `rows.ts` outlives a test, so it is emptied here.
  setRows([])
  stored.clear()
  toasts.length = 0
  line = 'works'
  daysAhead = 0
})

test('a row counts at once, and is stored only once even if the first answer got lost', async () => {
  line = 'loses the answer'
  const adding = addFood([egg, egg])
  expect(states()).toEqual(['sending', 'sending'])
  expect(await adding).toBe('later')
  expect(states()).toEqual(['unsaved', 'unsaved'])
  line = 'works'
  await sendUnsaved()
  // Two keys, not four: the second attempt sends the same keys again.
  expect([states(), stored.size]).toEqual([['stored', 'stored'], 2])
})

test('a refused row is reported with its reason and not sent again', async () => {
  line = 'refuses'
  expect(await addFood([egg])).toBe('refused')
  expect([states(), toasts]).toEqual([[], ['שגיאה: לא מורשה']])
})

test('a row that may have been stored is deleted on the server too, and reappears if that fails', async () => {
  line = 'loses the answer'
  await addFood([egg])
  line = 'is dead'
  expect(await removeFoods(foodRows(date))).toBe(false)
  // The failed deletion brings the row back as unsaved, with one notice.
  expect([states(), toasts.length]).toEqual([['unsaved'], 1])
  line = 'works'
  expect(await removeFoods(foodRows(date))).toBe(true)
  expect([states(), stored.size]).toEqual([[], 0])
})

test('a row deleted while its insert was under way is removed from the server afterwards', async () => {
  await addFood([egg])
  line = 'is slow'
  const adding = addFood([egg])
  const arriveLate = arrive
  // The insert is already waiting, so this only lets the deletion through ahead of it.
  line = 'works'
  await removeFoods(foodRows(date).slice(1))
  arriveLate()
  await adding
  // The late insert first makes it two; a deletion that follows brings it back to one.
  await vi.waitFor(() => expect(stored.size).toBe(1), 20_000)
  expect(states()).toEqual(['stored'])
})

test('a meal that is quickly marked, unmarked and marked again ends up stored', async () => {
  // A fixed key, as menu items have: the second marking reuses the key being deleted, so a
  // deletion that lands last would take the new row with it.
  const lunch = { ...egg, meal_type: 'plan__צהריים', entry: 'lunch' }
  line = 'is slow'
  const marked = addFood([lunch])
  const first = arrive
  line = 'works'
  const back = removeFoods(foodRows(date), lunch)
  const again = addFood([lunch])
  first()
  await Promise.all([marked, back, again])
  await vi.waitFor(() => expect([states(), [...stored]]).toEqual([['stored'], ['lunch']]), 20_000)
})

test('on a device that is days ahead, nothing is logged on a day to come, and nothing is lost', async () => {
  // Fakes only `Date`. The timeout in `within` needs real timers.
  vi.useFakeTimers({ now: new Date('2026-12-28T12:00:00'), toFake: ['Date'] })
  try {
    line = 'is dead'
    await addFood([{ ...egg, log_date: '2026-12-28' }])
    expect(foodRows('2026-12-28')).toHaveLength(1)

    daysAhead = 3 // as the first answer tells
    line = 'works'
    await sendUnsaved()
    // The kept row has moved from the 28th to the 25th, three days back.
    expect([foodRows('2026-12-28').length, ...states()]).toEqual([0, 'stored'])

    // With the difference known, a new row for the 28th is refused instead of moved.
    expect(await addFood([{ ...egg, log_date: '2026-12-28' }])).toBe('refused')
    expect(toasts.at(-1)).toMatch('התאריך במכשיר הוא 28.12.2026, אבל היום 25.12.2026.')
  } finally {
    vi.useRealTimers()
  }
})
