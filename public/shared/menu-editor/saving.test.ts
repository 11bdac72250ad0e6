import { expect, test, vi } from 'vitest'
import {
  changeMenu,
  followStoredMenu,
  isUnsaved,
  type MenuPage,
  newMenu,
  placeBuiltMenu,
  readMenu,
  type StoredMenu,
  stillAvoided,
  storedMenus,
  takeStored,
} from './menu.ts'
import { saveNutrition, storeInstead } from './saving.ts'

vi.mock('../../ui/draw.ts', () => ({ changed() {}, redraw() {}, drawnWithPage() {}, update: Object.assign }))

test('a menu from the archive is stored with what the trainee doesn’t eat, if that wasn’t stored yet', async () => {
  const save = vi.fn(async (_values: object) => ({ how: 'saved' }))
  const page = { isOpen: () => true, savesItself: () => true, targets: () => ({}), document: { save } }
  const menu = newMenu(page as unknown as MenuPage)
  takeStored(menu, { plan: [], archive: [], day_targets: null, avoid: ['חלב'] })
  const restored = { plan: [], archive: [], day_targets: null }

  await storeInstead(menu, restored)
  expect(save.mock.lastCall![0]).not.toMatchObject({ avoid: expect.anything() })

  changeMenu(menu, (now) => ({ ...now, avoid: ['חלב', 'אגוזים'] }), 'placed')
  expect(await storeInstead(menu, restored)).toBe(null)
  expect(save.mock.lastCall![0]).toMatchObject({ avoid: ['חלב', 'אגוזים'] })
  expect([menu.now.avoid, isUnsaved(menu)]).toEqual([['חלב', 'אגוזים'], false])
})

const row = (...avoid: string[]): StoredMenu => ({ plan: [], archive: [], day_targets: null, avoid })

/** Opens a menu on a page whose saves end as `save` says. */
function opened(stored: StoredMenu, page: object) {
  const library = { now: () => ({ foods: [], isLoaded: true }), loaded: async () => {}, load: async () => {} }
  const usual = { isOpen: () => true, savesItself: () => true, targets: () => ({}), library }
  const menu = newMenu({ ...usual, ...page } as unknown as MenuPage)
  takeStored(menu, stored)
  return menu
}
const eats = (menu: ReturnType<typeof newMenu>, ...avoid: string[]) =>
  changeMenu(menu, (now) => ({ ...now, avoid }), 'placed')

test('each proposal of a deputy says what the trainee doesn’t eat, because earlier ones may be rejected', async () => {
  const save = vi.fn(async (_values: object) => ({ how: 'saved' }))
  const newer = vi.fn(async () => row('חלב', 'דגים'))
  const menu = opened(row('חלב'), { savesItself: () => false, save, document: { newer } })
  const proposed = async () => {
    expect(await saveNutrition(menu)).toBe(true)
    return [(save.mock.lastCall![0] as StoredMenu).avoid, isUnsaved(menu)]
  }
  expect(await proposed()).toEqual([undefined, false])
  eats(menu, 'חלב', 'אגוזים')
  expect(isUnsaved(menu)).toBe(true)
  expect(await proposed()).toEqual([['חלב', 'אגוזים'], false])
  expect(await proposed()).toEqual([['חלב', 'אגוזים'], false])
  // The senior coach has stored another menu, and hasn't approved that.
  await followStoredMenu(menu)
  expect(await proposed()).toEqual([['חלב', 'דגים', 'אגוזים'], false])
  eats(menu)
  expect(await proposed()).toEqual([[], false])
  expect(await proposed()).toEqual([[], false])
})

test.each([
  ['unchanged', [], ['חלב']],
  ['changed', ['אגוזים'], ['חלב', 'אגוזים']],
])(
  'after replacing another version, the editor has its allergies too: its own were %s',
  async (_, mine, all) => {
    const save = async () => ({ how: 'saved', replaced: row('חלב') })
    const menu = opened(row(), { save })
    if (mine.length) eats(menu, ...mine)
    await saveNutrition(menu)
    expect([menu.now.avoid, isUnsaved(menu)]).toEqual([all, false])
  },
)

test('a reload doesn’t change the version that the next save starts from', async () => {
  const answer = { data: row(), error: null }
  const document = { read: vi.fn(async () => answer), look: vi.fn(async () => answer) }
  const menu = newMenu({ document } as unknown as MenuPage)
  await readMenu(menu)
  await storedMenus.load(menu)
  expect([document.read.mock.calls.length, document.look.mock.calls.length]).toEqual([1, 1])
})

test('what was added to the list during a build stays on it, and what was taken off stays off', () => {
  const menu = opened(row('חלב'), { isOwn: true })
  eats(menu, 'דגים')
  const built = { avoid: ['חלב', 'אגוזים'], avoidBefore: ['חלב'] }
  placeBuiltMenu(menu, { ...built, plan: [], avoid: stillAvoided(menu, built) })
  expect(menu.now.avoid).toEqual(['אגוזים', 'דגים'])
})
