/*
 * Checks that `later` doesn't load again on a mere re-render after a failure, but does once the
 * connection returns. The test plays that return by running the callbacks collected in `back`.
 */
import { expect, test, vi } from 'vitest'
import { later } from './later.ts'

/**
 * Hoisted because vitest moves `vi.mock` above the imports.
 */
const back = vi.hoisted((): (() => unknown)[] => [])
vi.mock('../device/connection.ts', () => ({
  whenOnline: (run: () => unknown) => back.push(run),
  within: (_seconds: number, work: unknown) => work,
}))
vi.mock('./draw.ts', () => ({ changed() {}, drawnWithPage() {}, painted: async () => {} }))

test('code that failed to load is fetched again, once, when the connection is back', async () => {
  const load = vi.fn(async () => () => 'here')
  load.mockRejectedValueOnce(new Error('no line'))
  const view = later(load)
  const settled = () => new Promise((done) => setTimeout(done))
  view()
  await settled()
  view()
  expect(load).toHaveBeenCalledTimes(1)
  for (const run of back) run()
  view()
  await settled()
  expect(view()).toBe('here')
  expect(load).toHaveBeenCalledTimes(2)
})
