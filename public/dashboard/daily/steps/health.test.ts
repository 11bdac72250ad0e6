/** Syncing with the phone's health app, through both interfaces that the app's shell offers. */
import { beforeEach, expect, test, vi } from 'vitest'
import type { DeviceHealth } from '../../../device/app-shell.ts'
import { syncHealthActivity } from './health.ts'

/**
 * Set by each test. The mock below reads it only when `deviceHealth()` is called, so a new value
 * takes effect at once.
 */
let health: DeviceHealth
const weights: number[] = []
const steps: number[] = []
const toasts: string[] = []

vi.mock('../../../settings.ts', () => ({ settings: {} }))
vi.mock('../../../device/app-shell.ts', () => ({ deviceHealth: () => health }))
vi.mock('../../../ui/toast.ts', () => ({ toast: (text: string) => toasts.push(text) }))
vi.mock('./walking.ts', () => ({}))
vi.mock('./steps.ts', () => ({
  // Gives the last number that was set, or 4000 as the count before any sync.
  stepsToday: () => steps.at(-1) ?? 4000,
  setSteps: async (count: number) => {
    steps.push(count)
    return 'stored'
  },
}))
vi.mock('../../body/measured/weigh-ins.ts', () => ({
  progress: { answer: async () => ({ data: [{ date: '2026-12-20', weight: 80 }] }) },
}))
vi.mock('../../../backend.ts', () => {
  const update = ({ current_weight }: { current_weight: number }) => ({
    eq: async () => weights.push(current_weight),
  })
  return { sb: { from: () => ({ update }) } }
})

beforeEach(() => {
  // Emptied in place, because the mocks hold on to these same arrays.
  for (const list of [weights, steps, toasts]) list.length = 0
})

// The last weigh-in is on 2026-12-20, so only a later day counts, and 81.26 is rounded to 81.3.
// The times have no zone and are read as local time.
test.each([
  ['from a day after the last weigh-in is stored', 81.26, '2026-12-21T07:00', [81.3]],
  ['from the same day is ignored', 81.26, '2026-12-20T21:00', []],
  ['from an earlier day is ignored', 85, '2026-12-01T07:00', []],
  ['of 0 is ignored', 0, '2026-12-21T07:00', []],
])('a weight %s', async (_, kilograms, when, taken) => {
  const weighed = { kilograms, at: new Date(when).getTime() }
  // One record has `count` and the other `value`, as either field may hold the steps: 5000 + 401 =
  // 5401.
  const records = async (kind: string) => (kind === 'steps' ? [{ count: 5000 }, { value: 401 }] : [weighed])
  health = { records } as DeviceHealth
  expect(await syncHealthActivity(true)).toBe(true)
  // The sync is silent, so the list of toasts has to stay empty.
  expect([steps, weights, toasts]).toEqual([[5401], taken, []])
})

test('a health app without steps leaves the count unchanged; a missing app or permission is reported', async () => {
  // NaN adds 0 to the sum, and a sum of 0 is not stored. The sync still succeeds and reports the
  // 4,000 from before.
  health = { stepsByDay: async () => [{ value: Number.NaN }] }
  expect(await syncHealthActivity()).toBe(true)
  expect([steps, toasts]).toEqual([[], ['⌚ סונכרן מהבריאות: 4,000 צעדים ✓']])

  health = { ...health, requestPermission: () => Promise.reject(new Error()) }
  expect(await syncHealthActivity()).toBe(false)
  // Availability is checked first, so the permission request that still rejects is not reached and
  // the other message appears.
  health = { ...health, isAvailable: async () => false }
  expect(await syncHealthActivity()).toBe(false)
  expect(toasts.slice(1)).toEqual([
    'לא אושרה הרשאה לאפליקציית הבריאות',
    expect.stringContaining('"Health Connect"'),
  ])
})
