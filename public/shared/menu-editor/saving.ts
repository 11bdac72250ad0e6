/**
 * Saves menus automatically: shortly after the last edit, when the trainee's card is closed, and when the page goes to
 * the background, where a phone may end it without notice. A failed save is reported, and retried with the next one.
 */
import type { Failure } from '../../../backend/client/client.ts'
import { mergedAvoided } from '../../../domain/nutrition/avoided-list.ts'
import { type ArchivedMenu, withMealNames } from '../../../domain/nutrition/menu.ts'
import { type MenuWithTargets, readMenuArchive } from '../../../domain/nutrition/menu-archive.ts'
import { targetsOfMenu } from '../../../domain/nutrition/targets.ts'
import { changed, update } from '../../ui/draw.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { watchUnsaved } from '../../ui/unsaved.ts'
import { waitForLibrary } from '../libraries/late.ts'
import { notSaved } from '../plans/stored.ts'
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
import { targetsToStore } from './targets.ts'

/** Time without an edit before the menu is saved, in ms. */
const PAUSE = 1200
/** How long "✓ נשמר" is shown, in ms. */
const CHIP = 1600

type How = MenuSaved['how']
type Theirs = Extract<MenuSaved, { how: 'theirs' }>

interface Saving {
  /** An edit is waiting for the next automatic save. */
  isPending: boolean
  timer?: ReturnType<typeof setTimeout>
  /** Result of the last save, and the number of saves that haven't finished. */
  last: Promise<How>
  running: number
  /** The last save failed, and no other is scheduled. */
  hasFailed: boolean
  /** Why the last save failed. */
  error?: Failure
  /** The version for which "✓ נשמר" is shown. */
  shownAsSaved: MenuDocument | null
}

const savingOf = recordOf(
  (_menu: EditedMenu): Saving => ({
    isPending: false,
    last: Promise.resolve('saved'),
    running: 0,
    hasFailed: false,
    shownAsSaved: null,
  }),
)

export const hasSavedChip = (menu: EditedMenu): boolean => savingOf(menu).shownAsSaved === menu.now

onEdit(function menuTouched(menu): void {
  // Without an archive, only the button may overwrite the menu that was replaced.
  if (!menu.page.savesItself() || (menu.page.isOwn && menu.isReplaced)) return
  const saving = savingOf(menu)
  saving.isPending = true
  clearTimeout(saving.timer)
  saving.timer = setTimeout(() => void saveNow(menu), PAUSE)
})

/** Whether an automatic save is due or running. */
const hasUnsavedNutrition = (menu: EditedMenu): boolean => {
  const { isPending, running } = savingOf(menu)
  return isPending || running > 0
}

/** Whether only a press on "שמור תפריט" saves the changes: pasted meals, templates, and everything a deputy edits. */
export const waitsForButton = (menu: EditedMenu): boolean => isUnsaved(menu) && !hasUnsavedNutrition(menu)

/** Whether the editor shows that there are unsaved changes. Automatic saves count only after one has failed. */
export const asksForSaving = (menu: EditedMenu): boolean =>
  waitsForButton(menu) || (savingOf(menu).hasFailed && isUnsaved(menu))

/** Runs a due automatic save now. Returns false if the changes could not be stored. */
export async function saveNow(menu: EditedMenu): Promise<boolean> {
  const saving = savingOf(menu)
  const { isPending } = saving
  const how = await (isPending ? store(menu, true) : saving.last)
  if (isPending && how === 'saved') tellSaved(menu, saving)
  if (isPending && how === 'failed') toast(notSaved(saving.error), 'err')
  return how === 'saved' || how === 'theirs'
}

function tellSaved(menu: EditedMenu, saving: Saving): void {
  const shownAsSaved = menu.stored
  update(saving, { shownAsSaved })
  setTimeout(() => {
    if (saving.shownAsSaved !== shownAsSaved) return
    update(saving, { shownAsSaved: null })
  }, CHIP)
}

/** Returns true if the menu was stored or proposed. `silent`: the caller reports the result. */
export async function saveNutrition(menu: EditedMenu, silent = false): Promise<boolean> {
  await waitForLibrary(menu.page.library)
  return (await store(menu, silent)) === 'saved'
}

const store = (menu: EditedMenu, silent: boolean): Promise<How> =>
  inTurn(menu, async () => {
    const { now, stored, page, isReplaced, isCut } = menu
    if (silent && !isUnsaved(menu)) return { how: 'saved' }
    const archive = now.archive === stored.archive ? undefined : now.archive
    const avoid = now.avoid === stored.avoid ? undefined : now.avoid
    const plan = withMealNames(now.plan)
    const targets = page.savesItself() ? await changedTargets(menu) : undefined
    const answer = await page.save({ ...now, plan, archive, avoid }, silent, isReplaced && !isCut, targets)
    if (answer.how !== 'saved') return answer
    // A proposal stores nothing yet: until it is approved, each further one must hold all changes.
    if (page.savesItself()) Object.assign(menu, { stored: now, isReplaced: false })
    else menu.proposed = now
    if (answer.replaced) keepTheirs(menu, answer.replaced, archive)
    if (targets) page.showTargets(targets)
    return answer
  })

/**
 * Takes over what a save has kept of the version that it replaced: the archive, unless another one was `sent`, and what the
 * trainee doesn't eat.
 */
function keepTheirs(menu: EditedMenu, theirs: StoredMenu, sent?: MenuDocument['archive']): void {
  const { now, stored: saved, page } = menu
  const stored = {
    ...saved,
    archive: sent || page.isOwn ? saved.archive : readMenuArchive(theirs.archive),
    avoid: theirs.avoid,
  }
  const edited = {
    ...now,
    archive: now.archive === saved.archive ? stored.archive : now.archive,
    avoid: mergedAvoided(now.avoid, theirs.avoid, saved.avoid),
  }
  Object.assign(menu, { stored, now: now === saved ? stored : edited })
}

/** Returns the targets on the trainee's card that change with the menu. */
function changedTargets(menu: EditedMenu) {
  const { now, stored, isReplaced, isCut } = menu
  if (isReplaced) return isCut ? undefined : targetsToStore(menu, targetsOfMenu(now))
  const training = now.day_targets?.training
  return training && training !== stored.day_targets?.training ? { target_calories: training } : undefined
}

/**
 * Stores a menu from the archive and shows it instead of the current one. Returns null on success, or an error message.
 * An empty message means that the user already knows.
 */
export async function storeInstead(
  menu: EditedMenu,
  { plan, archive, targets, day_targets }: MenuWithTargets & { archive: ArchivedMenu[] },
): Promise<string | null> {
  let why = ''
  const how = await inTurn(menu, async () => {
    const before = menu.now
    const stored = await targetsToStore(menu, targets ?? targetsOfMenu({ plan, day_targets }))
    // What the trainee doesn't eat stays, also if it wasn't stored yet.
    const { avoid } = before
    const changedAvoid = avoid === menu.stored.avoid ? undefined : avoid
    const answer = await menu.page.document.save({ plan, archive, day_targets, avoid: changedAvoid }, stored)
    if (answer.how === 'failed') why = notSaved(answer.error, 'שגיאה בשחזור')
    if (answer.how !== 'saved') return answer
    const written = menu.now
    replaceMenu(menu, plan, { archive, day_targets, avoid })
    Object.assign(menu, { stored: menu.now, isReplaced: false })
    // Changed during the request
    if (written.avoid !== avoid) changeMenu(menu, (now) => ({ ...now, avoid: written.avoid }))
    if (answer.replaced) keepTheirs(menu, answer.replaced, archive)
    if (stored) menu.page.showTargets(stored)
    if (written !== before) offerBack(menu, written)
    return answer
  })
  return how === 'saved' ? null : why
}

/** Runs saves one at a time, because each may end with a different menu on the screen. */
function inTurn(menu: EditedMenu, work: () => Promise<MenuSaved>): Promise<How> {
  const saving = savingOf(menu)
  const { last } = saving
  const turn = async (): Promise<How> => {
    await last
    dropPending(menu) // this save includes the pending edits
    const ended = await work()
    const answer = ended.how === 'theirs' ? await openTheirs(menu, ended) : ended
    saving.hasFailed = answer.how === 'failed' || answer.how === 'undecided'
    saving.error = answer.how === 'failed' ? answer.error : undefined
    // If a newer edit is already pending, its save includes these changes.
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

/**
 * Replaces the user's version with the stored one, and offers to undo that. The user has chosen between the meals: what they
 * have changed in the list of what the trainee doesn't eat joins the stored list, and is saved at once.
 */
async function openTheirs(menu: EditedMenu, chosen: Theirs): Promise<MenuSaved> {
  const { now: mine, stored: before, page } = menu
  const theirs = chosen.stored
  dropPending(menu)
  takeStored(menu, theirs)
  offerBack(menu, mine)
  const avoid = mergedAvoided(mine.avoid, theirs.avoid, before.avoid)
  if (`${avoid}` === `${theirs.avoid}`) return chosen
  const now = { ...menu.now, avoid }
  update(menu, { now })
  // Not by `page.save`, which would also pay for an AI menu that the user has just rejected.
  const answer = await page.document.save({ plan: now.plan, avoid })
  if (answer.how === 'theirs') return openTheirs(menu, answer)
  if (answer.how === 'failed') toast(notSaved(answer.error), 'err')
  if (answer.how !== 'saved') return answer
  menu.stored = now
  if (answer.replaced) keepTheirs(menu, answer.replaced)
  return chosen
}

const offerBack = (menu: EditedMenu, mine: MenuDocument): void =>
  toast('נפתח התפריט השמור', 'info', {
    action: {
      label: 'החזר את הגרסה שלי',
      run: () => changeMenu(menu, ({ archive, avoid }) => ({ ...mine, archive, avoid })),
      stillApplies: menu.page.isOpen,
    },
  })

/** Saves or asks about changes before the user leaves the menu that `shown` returns. A page calls this once. */
export function watchMenu(shown: () => EditedMenu | null): void {
  const ask = (question: (menu: EditedMenu) => boolean) => () => {
    const menu = shown()
    return !!menu && question(menu)
  }
  const flush = async () => {
    const menu = shown()
    return !menu || saveNow(menu)
  }
  watchUnsaved({ isUnsaved: ask(hasUnsavedNutrition), flush })
  watchUnsaved({ isUnsaved: ask(waitsForButton) })
  document.addEventListener('visibilitychange', () => document.hidden && void flush())
}
