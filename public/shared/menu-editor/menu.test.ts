/*
 * Checks that overlapping and later calls of `readMenu` ask the stored document only once.
 */
import { expect, test, vi } from 'vitest'

vi.mock('../../ui/draw.ts', () => ({ changed: () => {} }))
const { newMenu, readMenu } = await import('./menu.ts')

test('a menu is read once, however many ask: a second answer would hide what somebody stored in between', async () => {
  const read = vi.fn(async () => ({ data: null, error: null }))
  const menu = newMenu({ document: { read } } as unknown as Parameters<typeof newMenu>[0])
  // Both calls start before an answer arrives, so `isRead` alone can't hold back the second.
  await Promise.all([readMenu(menu), readMenu(menu)])
  await readMenu(menu)
  expect([menu.read, read.mock.calls.length]).toEqual(['loaded', 1])
})
