/**
 * A menu saves itself 1.2 seconds after the last edit, when its card is left, and when the page goes to the
 * background: a phone may end it there without a word. What fails is said, and tried again.
 */
import type { ArchivedMenu, Meal } from '../../../domain/nutrition/menu.ts'
import { changed } from '../../ui/draw.ts'
import { toast } from '../../ui/toast.ts'
import { watchUnsaved } from '../../ui/unsaved.ts'
import {
  changeMenu,
  type EditedMenu,
  isUnsaved,
  type MenuDocument,
  type MenuSaved,
  onEdit,
  replaceMenu,
  type StoredMenu,
  takeStored,
} from './menu.ts'

const PAUSE = 1200
const CHIP = 1600

type How = MenuSaved['how']

interface Saving {
  /** An edit that saves itself is not stored yet. */
  isPending: boolean
  timer?: ReturnType<typeof setTimeout>
  /** How the last save went, and how many are under way. */
  last: Promise<How>
  running: number
  /** It was not stored, and nobody knows when the next try comes. */
  hasFailed: boolean
  /** What "✓ נשמר" was said of. */
  told: MenuDocument | null
}

const savings = new WeakMap<EditedMenu, Saving>()

function savingOf(menu: EditedMenu): Saving {
  const known = savings.get(menu)
  if (known) return known
  const saving: Saving = {
    isPending: false,
    last: Promise.resolve('saved'),
    running: 0,
    hasFailed: false,
    told: null,
  }
  savings.set(menu, saving)
  return saving
}

export const hasSavedChip = (menu: EditedMenu): boolean => savingOf(menu).told === menu.now

onEdit(function nutriTouched(menu): void {
  if (!menu.page.savesItself()) return
  const saving = savingOf(menu)
  saving.isPending = true
  clearTimeout(saving.timer)
  saving.timer = setTimeout(() => void flushNutriSave(menu), PAUSE)
})

/** Does an edit that saves itself wait to be stored, or is it on its way? */
const hasUnsavedNutrition = (menu: EditedMenu): boolean => {
  const { isPending, running } = savingOf(menu)
  return isPending || running > 0
}

/** What was pasted, a template, and all that a deputy writes: only a press on "שמור תפריט" keeps it. */
const waitsForButton = (menu: EditedMenu): boolean => isUnsaved(menu) && !hasUnsavedNutrition(menu)

/** Says the editor that there is something to save? What saves itself is passed over in silence, until it fails. */
export const asksForSaving = (menu: EditedMenu): boolean =>
  waitsForButton(menu) || (savingOf(menu).hasFailed && isUnsaved(menu))

/** Saves now what would save itself in a moment. False: it is not stored, and still waits. */
async function flushNutriSave(menu: EditedMenu): Promise<boolean> {
  const saving = savingOf(menu)
  const { isPending } = saving
  const how = await (isPending ? store(menu, true) : saving.last)
  if (isPending && how === 'saved') tellSaved(menu, saving)
  if (isPending && how === 'failed') toast('שגיאה בשמירה', 'err')
  return how === 'saved' || how === 'theirs'
}

function tellSaved(menu: EditedMenu, saving: Saving): void {
  const told = menu.stored
  saving.told = told
  changed()
  setTimeout(() => {
    if (saving.told !== told) return
    saving.told = null
    changed()
  }, CHIP)
}

/** True when the menu was stored, or proposed. `silent`: the caller says how it went. */
export const saveNutrition = async (menu: EditedMenu, silent = false): Promise<boolean> =>
  (await store(menu, silent)) === 'saved'

const store = (menu: EditedMenu, silent: boolean): Promise<How> =>
  inTurn(menu, async () => {
    const { now, stored } = menu
    if (silent && !isUnsaved(menu)) return { how: 'saved' }
    const archive = now.archive === stored.archive ? undefined : now.archive
    const answer = await menu.page.save({ ...now, archive }, silent)
    if (answer.how === 'saved') menu.stored = now
    return answer
  })

/** Stores a menu of the archive in the place of the one on the screen. Null: done; empty: nothing more to say. */
export async function storeInstead(
  menu: EditedMenu,
  { plan, archive }: { plan: Meal[]; archive: ArchivedMenu[] },
): Promise<string | null> {
  let why = ''
  const how = await inTurn(menu, async () => {
    const before = menu.now
    const answer = await menu.page.document.save({ plan, archive })
    if (answer.how === 'failed') why = answer.error?.message ?? 'לא נשמר'
    if (answer.how !== 'saved') return answer
    const written = menu.now
    replaceMenu(menu, plan, archive)
    menu.stored = menu.now
    if (written !== before) offerBack(menu, written)
    return answer
  })
  return how === 'saved' ? null : why
}

/** One after the other: the one before may end with another menu on the screen. */
function inTurn(menu: EditedMenu, work: () => Promise<MenuSaved>): Promise<How> {
  const saving = savingOf(menu)
  const { last } = saving
  const turn = async (): Promise<How> => {
    await last
    dropPending(menu) // what waited goes along
    const answer = await work()
    if (answer.how === 'theirs') openTheirs(menu, answer.stored)
    saving.hasFailed = answer.how === 'failed' || answer.how === 'undecided'
    // Where a newer edit waits already, it carries this one along.
    if (saving.hasFailed) saving.isPending ||= menu.page.savesItself() && isUnsaved(menu)
    return answer.how
  }
  clearTimeout(saving.timer)
  saving.running++
  saving.last = turn()
    .catch((): How => 'failed')
    .finally(() => {
      saving.running--
      changed()
    })
  return saving.last
}

function dropPending(menu: EditedMenu): void {
  const saving = savingOf(menu)
  clearTimeout(saving.timer)
  saving.isPending = false
}

/** What was written here is gone from the screen, not from the world. */
function openTheirs(menu: EditedMenu, stored: StoredMenu): void {
  const mine = menu.now
  dropPending(menu)
  takeStored(menu, stored)
  offerBack(menu, mine)
}

const offerBack = (menu: EditedMenu, mine: MenuDocument): void =>
  toast('נפתח התפריט השמור', 'info', {
    action: {
      label: 'החזר את הגרסה שלי',
      run: () => changeMenu(menu, ({ archive }) => ({ ...mine, archive })),
      stands: menu.page.isOpen,
    },
  })

/** Said once by a page: which menu is on its screen. Whoever leaves that screen then asks about it. */
export function watchMenu(shown: () => EditedMenu | null): void {
  const ask = (question: (menu: EditedMenu) => boolean) => () => {
    const menu = shown()
    return !!menu && question(menu)
  }
  const flush = async () => {
    const menu = shown()
    return !menu || flushNutriSave(menu)
  }
  watchUnsaved({ isUnsaved: ask(hasUnsavedNutrition), flush })
  watchUnsaved({ isUnsaved: ask(waitsForButton) })
  document.addEventListener('visibilitychange', () => document.hidden && void flush())
}
