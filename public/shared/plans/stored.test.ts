/*
 * Runs `storedPlan` against a fake query chain: reads end in `ask` and versioned updates in
 * `store`, so each test queues the database's answers in call order.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const ask = vi.fn(async (): Promise<object> => ({ data: null, error: null }))
const store = vi.fn(async (_values: object): Promise<object> => ({ data: [], error: null }))
const question = {
  select: () => question,
  eq: () => question,
  maybeOne: ask,
  // The two `eq` calls stand for address and `updated_at`; `values` is passed on so that a test
  // can inspect what was sent.
  update: (values: object) => ({ eq: () => ({ eq: () => ({ returning: () => store(values) }) }) }),
}
const answer = vi.fn(async () => 'mine')
vi.mock('../../backend.ts', () => ({ sb: { from: () => question } }))
vi.mock('../../ui/ask.ts', () => ({ choose: answer }))
/**
 * Imported only here because the mock factories use the constants above, which must be initialised
 * first.
 */
const { storedPlan } = await import('./stored.ts')

// Clears recorded calls but keeps the default answers.
beforeEach(() => void vi.clearAllMocks())

test('concurrent reads share one request: a second answer would hide changes stored in between', async () => {
  const document = storedPlan('training_plans', { email: 'dana@example.test' })
  await Promise.all([document.read(), document.read()])
  expect(ask).toHaveBeenCalledTimes(1)
  await document.read()
  expect(ask).toHaveBeenCalledTimes(2)
})

test('a menu that replaces another version keeps the allergies of that one', async () => {
  const document = storedPlan('nutrition_plans', { email: 'dana@example.test' })
  const version = (updated_at: string, ...avoid: string[]) => ({ data: { updated_at, avoid }, error: null })
  // Version 1 answers `read()`; version 2 answers the look that follows the refused update.
  ask.mockResolvedValueOnce(version('1')).mockResolvedValueOnce(version('2', 'חלב'))
  await document.read()
  // An empty `data` means that no row still had version 1, which leads to the question and a
  // second update.
  store
    .mockResolvedValueOnce({ data: [], error: null })
    .mockResolvedValueOnce({ data: [{ updated_at: '3' }] })
  const saved = await document.save({ plan: [], avoid: ['אגוזים'] })
  expect(store.mock.calls.map(([values]) => (values as { avoid: string[] }).avoid)).toEqual([
    ['אגוזים'],
    ['חלב', 'אגוזים'],
  ])
  expect(saved).toMatchObject({ how: 'saved', replaced: { avoid: ['חלב', 'אגוזים'] } })
})
