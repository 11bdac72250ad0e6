/*
 * Checks that stored keys ending in an old address are renamed to the current one, with a plain
 * object as `localStorage`.
 */
import { expect, test, vi } from 'vitest'
import { whenAddressChanges } from './address.ts'

const session = vi.hoisted(() => ({ email: 'new@example.test', was: ['old@example.test'] }))

vi.mock('../backend.ts', () => ({
  sb: {
    auth: {
      onNewAddress() {},
      onChange: (tell: (event: string, now: object) => void) => tell('initial', session),
    },
  },
}))

test('what a device keeps follows its owner to another address, and survives a change back', () => {
  const kept: Record<string, string> = { 'workout_old@example.test': 'half' }
  // Properties defined this way aren't enumerable, so `Object.keys` lists just the stored entries.
  Object.defineProperties(kept, {
    getItem: { value: (name: string) => kept[name] ?? null },
    setItem: { value: (name: string, text: string) => Object.assign(kept, { [name]: text }) },
    removeItem: { value: (name: string) => delete kept[name] },
  })
  vi.stubGlobal('localStorage', kept)
  whenAddressChanges(() => {})
  expect(kept).toEqual({ 'workout_new@example.test': 'half' })
  // Old and current address are now equal. Without the early return in `moveKept`, the entry would
  // be removed under its own name.
  session.was = ['new@example.test']
  whenAddressChanges(() => {})
  expect(kept).toEqual({ 'workout_new@example.test': 'half' })
})
