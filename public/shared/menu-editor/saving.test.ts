import { expect, test, vi } from 'vitest'
import { changeMenu, isUnsaved, type MenuPage, newMenu, takeStored } from './menu.ts'
import { storeInstead } from './saving.ts'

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
