/** Counting steps on a connection that loses answers. */
import { expect, test, vi } from 'vitest'
import { countStep, loadStepsToday, saveSteps, setSteps, stepsToday } from './steps.ts'

/**
 * Collects what is to run once the connection returns. A test plays that moment by calling the
 * last entry.
 */
const back: (() => unknown)[] = []
/**
 * Plays the row in the database. It carries over from one test to the next, as does the state
 * inside `steps.ts`, so the order of the tests matters.
 */
let stored = 4000
let storedSource = 'sensor'
/** `status` of the next answers: 0 is a lost one, after the row was stored. */
let status = 200

const answer = <Data>(data: Data) =>
  status === 200 ? { data, error: null } : { data: null, error: { code: '', message: '', status } }

vi.mock('../../../ui/draw.ts', () => ({ changed() {} }))
vi.mock('../../../ui/toast.ts', () => ({ toast() {} }))
vi.mock('../../../device/connection.ts', () => ({
  whenOnline: (run: () => unknown) => back.push(run),
  within: (_: number, work: Promise<unknown>) => work,
}))
vi.mock('../../../backend.ts', () => {
  const query = {
    select: () => query,
    eq: () => query,
    maybeOne: async () => answer({ steps: stored, source: storedSource }),
  }
  return { sb: { from: () => query } }
})
vi.mock('../../day-store.ts', () => {
  const write = async (_: object, { steps, source }: { steps: number; source: string }) => {
    // Only 403 leaves the row untouched. With 0 or 502 the row is stored although the caller gets
    // an error.
    if (status !== 403) [stored, storedSource] = [steps, source]
    return answer([{}])
  }
  return { dayStore: () => ({ noteVersion() {}, write }) }
})

const walk = (steps: number) => {
  for (let step = 0; step < steps; step++) countStep()
}

test('steps whose save got no answer are counted once, and refused ones are sent with the next', async () => {
  await loadStepsToday()
  walk(70)
  // The 70 steps arrive, 4000 + 70 = 4070, but the answer doesn't. Saving again must not make it
  // 4140.
  status = 0
  expect(await saveSteps()).toBe('unanswered')
  expect([await saveSteps(), stepsToday()]).toEqual(['unanswered', 4070]) // nothing new, but still not stored
  status = 200
  await loadStepsToday() // the trainee returns to the app
  walk(5)
  // The items are evaluated from left to right, so `stored` is read after the save has finished.
  expect([stepsToday(), await saveSteps(), stored]).toEqual([4075, 'stored', 4075])

  walk(10)
  status = 502
  expect(await saveSteps()).toBe('unanswered')
  status = 200
  // The row sends its total of 4085 again. Because it sends a total and not the 10 new steps, the
  // repeat adds nothing.
  await back.at(-1)!()
  expect([stepsToday(), stored]).toEqual([4085, 4085])

  walk(3)
  status = 403
  // Refused steps return to the live count: the trainee still sees 4088 while 4085 is stored.
  expect([await saveSteps(), stepsToday(), stored]).toEqual(['refused', 4088, 4085])
  status = 200
  expect([await saveSteps(), stored]).toEqual(['stored', 4088])
})

test('a silent sync never lowers a typed number, even after walking mode added to it', async () => {
  const silent = { keepsTyped: true }
  await setSteps(12_000, 'manual')
  await setSteps(5400, 'health', silent)
  // The ten steps make 12,010 and the source stays `manual`, so the 12,005 that follows is still
  // too low to replace it.
  walk(10)
  await saveSteps()
  await setSteps(12_005, 'health', silent)
  expect(stored).toBe(12_010)
  // Higher than the typed number, so it is stored with the source `health`. After that nothing
  // typed is left to keep, and 12,400 may lower it.
  await setSteps(12_500, 'health', silent)
  await setSteps(12_400, 'health', silent)
  expect(stored).toBe(12_400)
})

test('counted steps are added to what another device has stored since', async () => {
  await loadStepsToday()
  // Changed without telling the module. `saveSteps` reads the row again before adding, which gives
  // 20,000 + 10 and not 12,410.
  stored = 20_000
  walk(10)
  expect([await saveSteps(), stored]).toEqual(['stored', 20_010])
})
