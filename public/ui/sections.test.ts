import { html } from 'lit-html'
import { expect, test, vi } from 'vitest'

vi.mock('./draw.ts', () => ({ painted: async () => {}, changed() {} }))
const { recordOf, settled, shownSections } = await import('./sections.ts')

test('a section loads once for each opening of its screen, when it is first shown there', async () => {
  const loaded: object[] = []
  let isShown = false
  const section: import('./sections.ts').Section<object> = {
    id: 'notes',
    view: () => (isShown ? html`` : null),
    load: (of) => loaded.push(of),
  }
  const [first, second] = [{}, {}]
  const show = async (of: object) => {
    const { length } = shownSections([section], of)
    await Promise.resolve()
    return length
  }
  expect(await show(first)).toBe(0)
  isShown = true
  for (const of of [first, first, second]) expect(await show(of)).toBe(1)
  expect(loaded).toEqual([first, second])
})

test('a late answer changes only the record of the opening that requested it', () => {
  const diaryOf = recordOf(() => ({ notes: 0 }))
  const [left, open] = [{}, {}]
  diaryOf(left).notes = 5
  expect([diaryOf(left).notes, diaryOf(open).notes]).toEqual([5, 0])
})

test('a section that could still grow is hidden with all below it, and a section once shown stays', async () => {
  const card = {}
  const section = (id: string, load?: () => unknown): import('./sections.ts').Section<object> => ({
    id,
    view: () => html``,
    load,
    waitsForData: load && true,
  })
  let answer = () => {}
  const late = () => new Promise<void>((done) => (answer = done))
  const [notes, plan, menu] = [section('notes'), section('plan', late), section('menu')]
  const idsOf = (...groups: (typeof notes)[][]) =>
    settled(
      groups.map((group) => shownSections(group, card)),
      card,
    ).map((group) => group.map(({ section }) => section.id))

  expect(idsOf([notes], [plan, menu])).toEqual([['notes'], []])
  answer()
  await vi.waitFor(() => expect(idsOf([notes], [plan, menu])).toEqual([['notes'], ['plan', 'menu']]), 20_000)

  const chosenLater = section('peak-week', late)
  expect(idsOf([notes, chosenLater], [plan, menu])).toEqual([['notes'], ['plan', 'menu']])
  answer()
  await vi.waitFor(
    () => expect(idsOf([notes, chosenLater], [plan])[0]).toEqual(['notes', 'peak-week']),
    20_000,
  )
})
