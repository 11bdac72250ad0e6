/*
 * Makes three choices for one person in the same tick and checks which of them reach `store`,
 * first without a delay and then with one of 20 ms.
 */
import { expect, test, vi } from 'vitest'

vi.mock('../ui/draw.ts', () => ({ changed() {} }))
const { lastChoice } = await import('./last-choice.ts')

test('of several quick choices only the first and the last are stored, one after the other', async () => {
  const log: string[] = []
  const day = lastChoice(async (_whose, value: string) => {
    log.push(`${value}…`)
    await new Promise((done) => setTimeout(done, 5))
    log.push(value)
  })
  // The first call starts `store` before `map` goes on; the other two only replace the open value
  // and return.
  const choices = ['א', 'ב', 'ג'].map((value) => day.choose('dana', value))
  expect(day.shown('dana', 'stored')).toBe('ג')
  await Promise.all(choices)
  expect(log).toEqual(['א…', 'א', 'ג…', 'ג'])
  expect(day.shown('dana', 'stored')).toBe('stored')
})

test('a choice that the arrow keys only pass over is never stored', async () => {
  const stored: string[] = []
  const role = lastChoice(async (_whose, value: string) => void stored.push(value), 20)
  // 'ג' has replaced the entry by the time `settled` compares it, so the wait starts over for
  // another 20 ms.
  const choices = ['א', 'ב', 'ג'].map((value) => role.choose('dana', value))
  await Promise.all(choices)
  expect(stored).toEqual(['ג'])
  await role.choose('dana', 'ד')
  expect(stored).toEqual(['ג', 'ד'])
})
