/**
 * A menu saves itself 1.2 seconds after the last edit, when its card is left, and when the page goes to the
 * background: a phone may end it there without a word. What fails is said, and tried again.
 */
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
  /** What "✓ נשמר" was said of. */
  told: MenuDocument | null
}

const savings = new WeakMap<EditedMenu, Saving>()

function savingOf(menu: EditedMenu): Saving {
  const known = savings.get(menu)
  if (known) return known
  const saving: Saving = { isPending: false, last: Promise.resolve('saved'), running: 0, told: null }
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
export const hasUnsavedNutrition = (menu: EditedMenu): boolean => {
  const { isPending, running } = savingOf(menu)
  return isPending || running > 0
}

/** Saves now what would save itself in a moment. False: it is not stored, and still waits. */
export async function flushNutriSave(menu: EditedMenu): Promise<boolean> {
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

/** One after the other: the one before may end with another menu on the screen. */
function store(menu: EditedMenu, silent: boolean): Promise<How> {
  const saving = savingOf(menu)
  dropPending(menu)
  saving.running++
  saving.last = saving.last.then(() => storeNow(menu, saving, silent))
  return saving.last
}

/** What is on the screen is about to be stored, or to be replaced. */
export function dropPending(menu: EditedMenu): void {
  const saving = savingOf(menu)
  clearTimeout(saving.timer)
  saving.isPending = false
}

async function storeNow(menu: EditedMenu, saving: Saving, silent: boolean): Promise<How> {
  const { now, page } = menu
  const answer = silent && !isUnsaved(menu) ? { how: 'saved' as const } : await page.save(now, silent)
  saving.running--
  if (answer.how === 'saved') menu.stored = now
  if (answer.how === 'theirs') openTheirs(menu, answer.stored)
  // A newer edit may wait already: it carries this one along.
  if (answer.how === 'failed' || answer.how === 'undecided') saving.isPending ||= page.savesItself()
  changed()
  return answer.how
}

/** What was written here is gone from the screen, not from the world. */
function openTheirs(menu: EditedMenu, stored: StoredMenu): void {
  const mine = menu.now
  dropPending(menu)
  takeStored(menu, stored)
  const back = () => menu.page.isOpen() && changeMenu(menu, () => mine)
  toast('נפתח התפריט השמור', 'info', { action: { label: 'החזר את שלי', run: back } })
}

/** Said once by a page: which menu is on its screen. Whoever leaves that screen then asks about it. */
export function watchMenu(shown: () => EditedMenu | null): void {
  const isPending = () => {
    const menu = shown()
    return !!menu && hasUnsavedNutrition(menu)
  }
  const flush = async () => {
    const menu = shown()
    return !menu || flushNutriSave(menu)
  }
  watchUnsaved({ isUnsaved: isPending, flush })
  // What was pasted, a template, and all that a deputy writes wait for the button.
  watchUnsaved({
    isUnsaved: () => {
      const menu = shown()
      return !!menu && isUnsaved(menu) && !isPending()
    },
  })
  document.addEventListener('visibilitychange', () => document.hidden && void flush())
}
