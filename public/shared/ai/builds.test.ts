/*
 * Tests when runBuild charges, refunds and reports a build, with the wallet and the redraw
 * replaced by mocks. Each mocked payment adds its amount to `booked` with a minus and each refund
 * adds it with a plus, so a test can read the bookings like a ledger. `refund` sets what the
 * mocked refunds answer.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { isBuilding, runBuild } from './builds.ts'

const booked: string[] = []
let refund = 'back'
vi.mock('../../ui/draw.ts', () => ({ changed() {}, drawnWithPage() {} }))
vi.mock('../credits/wallet.ts', () => ({
  async deductTokens({ amount }: { amount: number }) {
    booked.push(`-${amount}`)
    // The amount doubles as `spendId`, so refunding build(100) books "+100". Above 1000 the answer
    // is null, which runBuild takes as not paid.
    return amount > 1000 ? null : { spendId: amount, amount }
  },
  async refundTokens({ spendId }: { spendId: number }) {
    booked.push(`+${spendId}`)
    return refund
  },
  isStoredAfterAll: (name: string) => `${name} נשמר`,
}))
beforeEach(() => {
  booked.length = 0
  refund = 'back'
})

const build = (amount: number, email = 'dana@example.test') => ({
  email,
  kind: 'plan',
  cost: { amount, label: 'תוכנית אימון', kind: 'plan', name: 'התוכנית' as const },
})
const fail = async () => {
  throw new Error('תוכנית ריקה')
}

test('a second press during a build neither starts another nor pays again', async () => {
  // The first call marks the build as running before its first await, so the second finds the mark
  // and returns null without reaching the wallet.
  const answers = await Promise.all([1, 2].map(() => runBuild(build(100), async () => 'plan')))
  expect(answers).toEqual([{ result: 'plan', error: null }, null])
  expect(booked).toEqual(['-100'])
  expect(isBuilding(build(100))).toBe(false)
})

test('two builds that fail at the same time are both refunded', async () => {
  const answers = await Promise.all([
    runBuild(build(100), fail),
    runBuild(build(150, 'uri@example.test'), fail),
  ])
  expect(answers.map((answer) => answer?.error)).toEqual(Array(2).fill('תוכנית ריקה — הטוקנים הוחזרו'))
  // Sorted because the two builds interleave: both payments are booked before either refund.
  expect(booked.sort()).toEqual(['+100', '+150', '-100', '-150'])
})

test('the error mentions a refund only if the credits came back', async () => {
  refund = 'later'
  expect((await runBuild(build(100), fail))?.error).toBe('תוכנית ריקה')
  // For 'stored', the wallet's text replaces the failure's own message.
  refund = 'stored'
  expect((await runBuild(build(100), fail))?.error).toBe('התוכנית נשמר')
})

test('nothing is charged if the data that a build needs doesn’t load', async () => {
  const error = { code: '', status: 0, message: 'אין חיבור לשרת.' }
  const built = await runBuild({ ...build(100), needs: Promise.resolve({ data: null, error }) }, fail)
  expect(built).toMatchObject({ error: 'המאגר לא נטען, ולא חויבת. אין חיבור לשרת.', credits: null })
  expect([booked, isBuilding(build(100))]).toEqual([[], false])
})

test('a build that can’t be paid for does not start, and can be tried again', async () => {
  // Had `fail` run, the answer would be an object with an error instead of null.
  expect(await runBuild(build(5000), fail)).toBeNull()
  expect(isBuilding(build(5000))).toBe(false)
})
