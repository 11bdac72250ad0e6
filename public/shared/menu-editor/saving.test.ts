/*
 * Tests how menu edits reach the database when the row has changed elsewhere, a request gets lost,
 * or a proposal waits for approval. The fake backend keeps one row in `stored`, whose `updated_at`
 * serves as its version: an update from another version changes nothing. A test sets `stored`,
 * opens a menu on it, then overwrites `stored` to play the other device. `answer` replies to the
 * question of which menu stays, and `lost` makes one later save fail. These variables are shared,
 * so each test that uses the row sets it first.
 */
import { expect, test, vi } from 'vitest'
import { storedPlan } from '../plans/stored.ts'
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

const row = (...avoid: string[]): StoredMenu => ({ plan: [], archive: [], day_targets: null, avoid })
/** The trainee's row in the database. */
let stored = { ...row(), updated_at: '' }
/** What happens to the next save that would be stored. */
let lost = ''
/**
 * Returned both when nothing was stored and when only the answer got lost, so the saving code
 * can't tell the two apart.
 */
const noAnswer = { data: null, error: { code: '', message: '', status: 0 } }
const answer = vi.fn(async () => '')
// The arrow function delays the use of `answer`: vitest moves `vi.mock` above the imports, so this
// factory can run before the constant is initialised.
vi.mock('../../ui/ask.ts', () => ({ choose: () => answer() }))
vi.mock('../../ui/toast.ts', () => ({ toast() {} }))
vi.mock('../../backend.ts', () => {
  const select = () => ({ eq: () => ({ maybeOne: async () => ({ data: stored, error: null }) }) })
  const update = (values: object) => ({
    eq: () => ({
      eq: (_: string, version: string) => ({
        async returning() {
          // Like a conditional update in a database, an outdated version matches no row: the
          // result is an empty list, not an error.
          if (version !== stored.updated_at) return { data: [], error: null }
          const how = lost
          // Cleared at once, so that one save is hit and its retry gets through. A save refused
          // for its version leaves it set.
          lost = ''
          if (how === 'loses the request') return noAnswer
          // Fields that are undefined keep their stored value, which is how a save leaves the
          // archive or the list untouched.
          const given = Object.entries(values).filter(([, value]) => value !== undefined)
          // Each stored save lengthens the version, "2" to "2+", so a menu that missed the answer
          // no longer matches the row.
          stored = { ...stored, ...Object.fromEntries(given), updated_at: `${stored.updated_at}+` }
          return how === 'loses the answer' ? noAnswer : { data: [stored], error: null }
        },
      }),
    }),
  })
  return { sb: { from: () => ({ select, update }) } }
})
vi.mock('../../ui/draw.ts', () => ({ changed() {}, redraw() {}, drawnWithPage() {}, update: Object.assign }))

test('a menu from the archive is stored with what the trainee doesn’t eat, if that wasn’t stored yet', async () => {
  const save = vi.fn(async (_values: object) => ({ how: 'saved' }))
  const page = { isOpen: () => true, savesItself: () => true, targets: () => ({}), document: { save } }
  const menu = newMenu(page as unknown as MenuPage)
  takeStored(menu, { plan: [], archive: [], day_targets: null, avoid: ['חלב'] })
  const restored = { plan: [], archive: [], day_targets: null }

  await storeInstead(menu, restored)
  // The key `avoid` is present but undefined, and `expect.anything()` doesn't match undefined. The
  // list is left out because it is still the same array as the stored one.
  expect(save.mock.lastCall![0]).not.toMatchObject({ avoid: expect.anything() })

  changeMenu(menu, (now) => ({ ...now, avoid: ['חלב', 'אגוזים'] }), 'placed')
  expect(await storeInstead(menu, restored)).toBe(null)
  expect(save.mock.lastCall![0]).toMatchObject({ avoid: ['חלב', 'אגוזים'] })
  expect([menu.now.avoid, isUnsaved(menu)]).toEqual([['חלב', 'אגוזים'], false])

  // Added while the restored menu is being stored
  save.mockImplementationOnce(async () => {
    // Runs inside the request, after the list to send was picked. The restored menu counts as
    // stored with two foods, then the list of three is put back as an unsaved edit.
    eats(menu, 'חלב', 'אגוזים', 'דגים')
    return { how: 'saved' }
  })
  await storeInstead(menu, restored)
  expect([menu.now.avoid, isUnsaved(menu)]).toEqual([['חלב', 'אגוזים', 'דגים'], true])
})

/** Opens a menu on a page whose saves end as `save` says. */
function opened(stored: StoredMenu, page: object) {
  const library = { now: () => ({ foods: [], isLoaded: true }), loaded: async () => {}, load: async () => {} }
  const usual = { isOpen: () => true, savesItself: () => true, targets: () => ({}), library }
  // `page` comes last, so a test can override the usual answers, as the deputy's does with
  // `savesItself`.
  const menu = newMenu({ ...usual, ...page } as unknown as MenuPage)
  takeStored(menu, stored)
  return menu
}
/**
 * Replaces the whole list instead of adding to it; without names it empties the list.
 */
const eats = (menu: ReturnType<typeof newMenu>, ...avoid: string[]) =>
  changeMenu(menu, (now) => ({ ...now, avoid }), 'placed')

test('each proposal of a deputy says what the trainee doesn’t eat, because earlier ones may be rejected', async () => {
  const save = vi.fn(async (_values: object) => ({ how: 'saved' }))
  const newer = vi.fn(async () => row('חלב', 'דגים'))
  // With `savesItself` false, a save sets `menu.proposed` and leaves `menu.stored` alone, so a
  // changed list keeps differing from the stored one and goes into each further proposal.
  const menu = opened(row('חלב'), { savesItself: () => false, save, document: { newer } })
  const proposed = async () => {
    expect(await saveNutrition(menu)).toBe(true)
    return [(save.mock.lastCall![0] as StoredMenu).avoid, isUnsaved(menu)]
  }
  expect(await proposed()).toEqual([undefined, false])
  eats(menu, 'חלב', 'אגוזים')
  expect(isUnsaved(menu)).toBe(true)
  expect(await proposed()).toEqual([['חלב', 'אגוזים'], false])
  // Nothing is unsaved here, yet the proposal is sent again, because only silent saves are skipped
  // in that case.
  expect(await proposed()).toEqual([['חלב', 'אגוזים'], false])
  // The senior coach has stored another menu, and hasn't approved that.
  await followStoredMenu(menu)
  // The newly stored foods come first, then the deputy's own addition.
  expect(await proposed()).toEqual([['חלב', 'דגים', 'אגוזים'], false])
  eats(menu)
  // An emptied list is sent as an empty array; undefined would mean that it hasn't changed.
  expect(await proposed()).toEqual([[], false])
  expect(await proposed()).toEqual([[], false])
})

// The columns are the list when the menu was opened, the one here, the one stored meanwhile, and
// the expected merge. From milk and fish, with soy added here and milk taken off there, fish and
// soy remain.
test.each([
  ['added here', ['חלב'], ['חלב', 'דגים (אלרגיה)'], ['חלב'], ['חלב', 'דגים (אלרגיה)']],
  ['added there', ['חלב'], ['חלב'], ['חלב', 'דגים (אלרגיה)'], ['חלב', 'דגים (אלרגיה)']],
  ['added on both sides', [], ['דגים'], ['חלב'], ['חלב', 'דגים']],
  ['taken off here', ['חלב', 'דגים'], ['דגים'], ['חלב', 'דגים'], ['דגים']],
  [
    'taken off there, and another added here',
    ['חלב', 'דגים'],
    ['חלב', 'דגים', 'סויה'],
    ['דגים'],
    ['דגים', 'סויה'],
  ],
  ['taken off there, and an allergy here', ['דגים'], ['דגים (אלרגיה)'], [], ['דגים (אלרגיה)']],
])(
  'whichever menu stays, what the trainee doesn’t eat has the changes of both sides: %s',
  async (_, before, mine, theirs, both) => {
    for (const stays of ['theirs', 'mine'])
      for (const line of ['good', 'slow', 'loses the request', 'loses the answer']) {
        lost = ''
        const mealOf = (meal: string) => [{ meal, items: [] }]
        stored = { ...row(...before), updated_at: '1' }
        const menu = await openedStored()
        // The menu was read at version 1, so its first save is refused and the user is asked.
        stored = { ...row(...theirs), plan: mealOf('theirs'), updated_at: '2' }

        changeMenu(menu, (now) => ({ ...now, plan: mealOf('mine') }), 'placed')
        if (line !== 'slow') eats(menu, ...mine)
        // The first question runs this function; if the save has to ask again, the answer is the
        // same.
        answer.mockResolvedValue(stays).mockImplementationOnce(async () => {
          // The list was changed while the save was on its way.
          if (line === 'slow') eats(menu, ...mine)
          lost = line
          return stays
        })
        await saveNutrition(menu)
        // The second save has to make up for a lost request or answer, or for a list edited too
        // late for the first.
        if (line !== 'good') await saveNutrition(menu)
        expect([stored.avoid, menu.now.avoid, isUnsaved(menu)]).toEqual([both, both, false])
        expect([stored.plan, menu.now.plan]).toMatchObject([mealOf(stays), mealOf(stays)])
      }
  },
)

/** Opens the stored menu of a coach's trainee. */
async function openedStored() {
  // The real `storedPlan` runs on the fake backend, so its handling of versions is tested too.
  const document = storedPlan('nutrition_plans', { email: 'dana@example.test' })
  const save = (values: object) => document.save(values)
  return opened((await document.read()).data!, { document, save })
}

test('an allergy stays that another device stores while the question is open', async () => {
  stored = { ...row(), updated_at: '1' }
  const menu = await openedStored()
  stored = { ...row('חלב (אלרגיה)'), updated_at: '2' }
  eats(menu, 'דגים (אלרגיה)')
  answer.mockResolvedValue('mine').mockImplementationOnce(async () => {
    // The row moves on once more while the user decides, so an answer based on version 2 is
    // already outdated.
    stored = { ...row('חלב (אלרגיה)', 'סויה (אלרגיה)'), updated_at: '3' }
    return 'mine'
  })
  await saveNutrition(menu)
  expect(stored.avoid).toEqual(['חלב (אלרגיה)', 'סויה (אלרגיה)', 'דגים (אלרגיה)'])
  expect(menu.now.avoid).toEqual(stored.avoid)
})

test('what is taken off the list stays off, although the answer to the save before was lost', async () => {
  stored = { ...row('חלב', 'דגים'), updated_at: '1' }
  const menu = await openedStored()
  changeMenu(menu, (now) => ({ ...now, plan: [{ meal: 'ערב', items: [] }] }), 'placed')
  // The row moves to version "1+", but the menu still takes its save for failed.
  lost = 'loses the answer'
  await saveNutrition(menu)
  eats(menu, 'דגים')
  // Milk is in the stored list and in the one the menu started from, but not in the current one,
  // so it counts as taken off here.
  await saveNutrition(menu)
  expect([stored.avoid, menu.now.avoid]).toEqual([['דגים'], ['דגים']])
})

test('a reload doesn’t change the version that the next save starts from', async () => {
  const answer = { data: row(), error: null }
  const document = { read: vi.fn(async () => answer), look: vi.fn(async () => answer) }
  const menu = newMenu({ document } as unknown as MenuPage)
  await readMenu(menu)
  await storedMenus.load(menu)
  // The first reading goes through `read` and the reload through `look`, so `read` stays at one
  // call.
  expect([document.read.mock.calls.length, document.look.mock.calls.length]).toEqual([1, 1])
})

test('what was added to the list during a build stays on it, and what was taken off stays off', () => {
  const menu = opened(row('חלב'), { isOwn: true })
  eats(menu, 'דגים')
  const built = { avoid: ['חלב', 'אגוזים'], avoidBefore: ['חלב'] }
  // The build began with milk and added nuts; meanwhile the user replaced milk with fish. The
  // merged `avoid` must follow the spread, or the build's own list would win.
  placeBuiltMenu(menu, { ...built, plan: [], avoid: stillAvoided(menu, built) })
  expect(menu.now.avoid).toEqual(['אגוזים', 'דגים'])
})
