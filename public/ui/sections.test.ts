import { html } from 'lit-html'
import { expect, test, vi } from 'vitest'

vi.mock('./draw.ts', () => ({ painted: async () => {}, changed() {} }))
const { recordOf, shownSections } = await import('./sections.ts')

test('a section loads once for each opening of its screen, when it is first shown there', async () => {
  const loaded: object[] = []
  let hasPlace = false
  const section: import('./sections.ts').Section<object> = {
    id: 'notes',
    view: () => (hasPlace ? html`` : null),
    load: (of) => loaded.push(of),
  }
  const [first, second] = [{}, {}]
  const show = async (of: object) => {
    const { length } = shownSections([section], of)
    await Promise.resolve()
    return length
  }
  expect(await show(first)).toBe(0)
  hasPlace = true
  for (const of of [first, first, second]) expect(await show(of)).toBe(1)
  expect(loaded).toEqual([first, second])
})

test('an answer that comes late lands in the record of the opening it was asked for', () => {
  const diaryOf = recordOf(() => ({ notes: 0 }))
  const [left, open] = [{}, {}]
  diaryOf(left).notes = 5
  expect([diaryOf(left).notes, diaryOf(open).notes]).toEqual([5, 0])
})
