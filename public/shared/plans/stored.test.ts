import { expect, test, vi } from 'vitest'

const ask = vi.fn(async () => ({ data: null, error: null }))
const question = { select: () => question, eq: () => question, maybeOne: ask }
vi.mock('../../backend.ts', () => ({ sb: { from: () => question } }))
vi.mock('../../ui/ask.ts', () => ({}))
const { storedPlan } = await import('./stored.ts')

test('concurrent reads share one request: a second answer would hide changes stored in between', async () => {
  const document = storedPlan('training_plans', { email: 'dana@example.test' })
  await Promise.all([document.read(), document.read()])
  expect(ask).toHaveBeenCalledTimes(1)
  await document.read()
  expect(ask).toHaveBeenCalledTimes(2)
})
