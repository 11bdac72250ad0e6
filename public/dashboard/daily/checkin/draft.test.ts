/*
 * Expects a check-in begun in the week of 2026-12-21 to keep that week into Monday night, but not
 * into Monday morning.
 */
import { expect, test, vi } from 'vitest'
import { weekOf } from './draft.ts'

// Vitest hoists this above the imports, so draft.ts loads without the real settings.
vi.mock('../../../settings.ts', () => ({ settings: {} }))

test.each([
  ['on Sunday', '2026-12-27T22:00', '2026-12-21'],
  ['in the night after it', '2026-12-28T01:30', '2026-12-21'],
  ['on Monday morning', '2026-12-28T08:00', '2026-12-28'],
  ['on Thursday', '2026-12-31T01:00', '2026-12-28'],
])('a check-in begun on Sunday and sent %s', (_, now, week) => {
  expect(weekOf({ week: '2026-12-21' }, new Date(now))).toBe(week)
})
