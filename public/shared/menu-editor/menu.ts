/**
 * The state of a menu in the editor. Each opening of a trainee's card has its own record, so that no change reaches
 * another trainee's menu. Whatever differs between pages comes in through `MenuPage`. The menu, its meals and their
 * foods are replaced, never mutated: a pending save, a copy and an undo still hold the old ones.
 */
import type { Answer, Tables } from '../../../backend/client/client.ts'
import type { BodyFacts } from '../../../domain/body-facts.ts'
import type { Library } from '../../../domain/nutrition/alternatives.ts'
import { allAvoided } from '../../../domain/nutrition/avoided-list.ts'
import type { Foods } from '../../../domain/nutrition/foods.ts'
import {
  type ArchivedMenu,
  type DayTargets,
  type Meal,
  type MealItem,
  type Role,
  readDayTargets,
  stripNonMeals,
  type Values,
  valuesFrom,
} from '../../../domain/nutrition/menu.ts'
import {
  type MenuWithTargets,
  readMenuArchive,
  withReplaced,
} from '../../../domain/nutrition/menu-archive.ts'
import { reading } from '../../rows/reading.ts'
import { date } from '../../ui/dates.ts'
import { changed, update } from '../../ui/draw.ts'
import type { MenuItem } from '../../ui/menu.ts'
import { type Change, indexOf, keyOf, replaced, withOwnKeys } from '../../ui/records.ts'
import type { LateLibrary } from '../libraries/late.ts'
import type { EditorPage, Saved } from '../plans/stored.ts'
import type { TakenOut } from './taken-out.ts'

/** Everything that is saved together. */
export interface MenuDocument {
  plan: Meal[]
  day_targets: DayTargets | null
  /** The trainee's earlier menus. */
  archive: ArchivedMenu[]
  /** Words for what the trainee doesn't eat. They stay when the menu is replaced, and never go to another trainee. */
  avoid: string[]
}

/** `nothing`: the save was automatic, and a deputy may save only with a press on the button. */
export type MenuSaved = Saved<'nutrition_plans'> | { how: 'nothing' }

/** Goal and daily targets as the profile form shows them, saved or not. An empty target is 0. */
interface MenuTargets extends Values {
  goal: string
}

type StoredTargets = Pick<
  Tables['clients']['row'],
  'target_calories' | 'target_protein' | 'target_carbs' | 'target_fat'
>

/** Reads the targets from the trainee's row, or from the profile form. */
export function targetsIn(row: StoredTargets & Pick<Tables['clients']['row'], 'goal'>): MenuTargets {
  return { goal: row.goal ?? '', ...valuesFrom((value) => Math.trunc(row[`target_${value}`] ?? 0)) }
}

/** Converts targets to columns of the trainee's row, where null means no target. */
export const targetColumns = ({ calories, protein, carbs, fat }: Values): StoredTargets => ({
  target_calories: calories || null,
  target_protein: protein || null,
  target_carbs: carbs || null,
  target_fat: fat || null,
})

export interface MenuPage extends EditorPage<'nutrition_plans'> {
  /** The trainee's name. Missing on the trainee's own page. */
  name?: string
  /** Like `requireEdit`, for changes that deputies can't propose. */
  requireChange(): boolean
  /** Whether edits are saved automatically. Deputies must press the button. */
  savesItself(): boolean
  /** For deputies: what their last undecided proposal leaves out of the menu. */
  proposedAvoid?(): Promise<Answer<string[]>>
  library: LateLibrary<Library>
  /**
   * Opens the form for a food that the library lacks, or shows a notice on pages without that form. `added` is called
   * with the name under which the food is in the library.
   */
  addFood(name: string, added?: (name: string) => unknown): void
  targets(): MenuTargets
  /** The trainee for whom the AI builds menus, as the profile form shows them. */
  person(): BodyFacts
  /** Stores the targets. Returns an error message, or null. */
  setTargets(targets: StoredTargets): Promise<string | null>
  /** Shows stored targets in the profile form. */
  showTargets(targets: Partial<StoredTargets>): void
  /** This page's own tools for the whole menu. */
  tools?(menu: EditedMenu): MenuItem[]
  /**
   * Stores the menu, or proposes it to the coach if a deputy saves. The archive and the avoided foods are included only if
   * they have changed.
   * `silent`: shows no message about the result. `isNew`: the whole menu was replaced. `targets` change with the menu.
   */
  save(
    menu: Pick<MenuDocument, 'plan' | 'day_targets'> & Partial<MenuDocument>,
    silent: boolean,
    isNew: boolean,
    targets?: Partial<StoredTargets>,
  ): Promise<MenuSaved>
}

export interface EditedMenu {
  readonly page: MenuPage
  /** False until the stored menu was read. Before that nothing can be changed or saved. */
  isRead: boolean
  now: MenuDocument
  /** The menu as it was last read or saved. */
  stored: MenuDocument
  /** The version that a deputy has last sent to the senior coach, who may still reject it. */
  proposed: MenuDocument | null
  /** The meals before the last merge of options, so that it can be undone. */
  mergeUndo: Meal[] | null
  /** The avoided foods that were last taken out of the menu, so that it can be undone. */
  takenOut: TakenOut | null
  /** Another menu has replaced the whole one. The trainee's targets will be saved with it. */
  isReplaced: boolean
  /** The end of the new menu is missing. Its sums don't become the trainee's targets. */
  isCut: boolean
  open: Open
}

/** What is open or selected in the editor. Meals and foods are given by their key; 0 means none. */
interface Open {
  meal: number
  /** The food whose fields are open, or the meal if its own fields are. */
  fields: number
  /** The selected option of the open meal, and the macro for which alternatives are shown. */
  option: number
  role: Role | null
  /** The kind of meal selected for merging options. */
  merge: string
  /** The goal chosen for an AI build, and the goal on the trainee's card at that time. */
  goal: { chosen: string; cardGoal: string } | null
  /** The amount as the user is typing it, and the food as it was before. The stored amount already includes its unit. */
  amount: { item: number; text: string; before: MealItem } | null
  /** The food whose name the user is typing, as it was before. */
  renamed: MealItem | null
  /** A new food without a name. It joins the open meal when its first letter is typed. */
  added: MealItem | null
}

const nothingOpen: Open = {
  meal: 0,
  fields: 0,
  option: 0,
  role: null,
  merge: '',
  goal: null,
  amount: null,
  renamed: null,
  added: null,
}

const noMenu: MenuDocument = { plan: [], day_targets: null, archive: [], avoid: [] }

export const newMenu = (page: MenuPage): EditedMenu => ({
  page,
  isRead: false,
  now: noMenu,
  stored: noMenu,
  proposed: null,
  mergeUndo: null,
  takenOut: null,
  isReplaced: false,
  isCut: false,
  open: nothingOpen,
})

export const storedMenus = reading(async (menu: EditedMenu) => {
  const { document } = menu.page
  const proposed = menu.isRead ? undefined : await menu.page.proposedAvoid?.()
  if (proposed?.error) return proposed
  // A reload doesn't replace the menu in the editor, so the next save must still start from the version shown there.
  if (menu.isRead) return document.look()
  const answer = await document.read()
  if (!answer.error && !menu.isRead) {
    takeStored(menu, answer.data)
    addProposed(menu, proposed?.data ?? [])
  }
  return answer
})

export const readMenu = async (menu: EditedMenu): Promise<unknown> =>
  menu.isRead ? undefined : storedMenus.load(menu)

export type StoredMenu = Pick<Tables['nutrition_plans']['row'], 'plan' | 'archive' | 'day_targets' | 'avoid'>

/** Puts the stored menu into the editor. `row` is null if the trainee has none. */
export function takeStored(menu: EditedMenu, row: StoredMenu | null): void {
  const now = {
    plan: stripNonMeals(row?.plan).plan,
    day_targets: readDayTargets(row?.day_targets),
    archive: menu.page.isOwn ? [] : readMenuArchive(row?.archive),
    avoid: row?.avoid ?? [],
  }
  Object.assign(menu, {
    isRead: true,
    now,
    stored: now,
    proposed: null,
    mergeUndo: null,
    takenOut: null,
    isReplaced: false,
    isCut: false,
  })
}

/** Shows a menu that was stored elsewhere since, unless the user is working on this one. */
export async function followStoredMenu(menu: EditedMenu): Promise<void> {
  const { now, stored } = menu
  const isIdle = () => menu.now === now && !isUnsaved(menu) && !menu.open.meal
  const row = await menu.page.document.newer(isIdle)
  if (!row) return
  takeStored(menu, row)
  addProposed(
    menu,
    now.avoid.filter((word) => !stored.avoid.includes(word)),
  )
  changed()
}

/**
 * Adds what a deputy has proposed to leave out. It isn't stored yet, so without this the AI would build with it. It goes
 * with the next proposal too.
 */
function addProposed(menu: EditedMenu, proposed: readonly string[]): void {
  const { now } = menu
  if (proposed.every((word) => now.avoid.includes(word))) return
  menu.now = { ...now, avoid: allAvoided(now.avoid, proposed) }
  menu.proposed = menu.now
}

export const isUnsaved = ({ now, stored, proposed }: EditedMenu): boolean =>
  now !== stored && now !== proposed

/** Called after each manual edit. `saving.ts` sets it, to save the menu automatically. */
let edited: (menu: EditedMenu) => void = () => {}
export const onEdit = (hear: typeof edited): void => {
  edited = hear
}

/** `placed`: meals were pasted, restored or built. They are saved with a press on the button, or with the next edit. */
type How = 'edited' | 'placed'

export function changeMenu(menu: EditedMenu, change: Change<MenuDocument>, how: How = 'edited'): void {
  const next = change(menu.now)
  if (next === menu.now || !menu.isRead) return
  menu.now = { ...next, plan: withOwnKeys(next.plan) }
  if (how === 'edited') edited(menu)
  changed()
}

export const changePlan = (menu: EditedMenu, change: Change<Meal[]>, how?: How): void =>
  changeMenu(
    menu,
    (now) => {
      const plan = change(now.plan)
      return plan === now.plan ? now : { ...now, plan }
    },
    how,
  )

/**
 * Replaces the whole menu. The old one's targets for kinds of days go with it. The last merge can't be undone after that:
 * it would bring back the replaced menu.
 */
export function replaceMenu(
  menu: EditedMenu,
  plan: Meal[],
  { archive, day_targets = null, avoid }: Partial<MenuDocument> = {},
): void {
  changeMenu(
    menu,
    (now) => ({ plan, day_targets, archive: archive ?? now.archive, avoid: avoid ?? now.avoid }),
    'placed',
  )
  Object.assign(menu, {
    mergeUndo: null,
    takenOut: null,
    isReplaced: true,
    isCut: false,
    open: { ...nothingOpen, goal: menu.open.goal },
  })
}

/** Returns the current menu with the trainee's targets, for the archive. */
export function withTargets({ now, page }: EditedMenu): MenuWithTargets {
  const { goal, ...targets } = page.targets()
  return { plan: now.plan, targets, day_targets: now.day_targets }
}

/** A menu from the AI. Without `dayTargets`, the menu was only changed, and those of the present menu stay. */
interface PlacedMenu {
  plan: Meal[]
  dayTargets?: DayTargets | null
  avoid: string[]
  /** What the AI knew when the build began. Words that were added since stay. */
  avoidBefore: readonly string[]
  isCut?: boolean
}

/** Returns the list of a build without the entries that the user has taken off it during the build. */
export const stillAvoided = (
  { now }: EditedMenu,
  { avoid, avoidBefore }: Pick<PlacedMenu, 'avoid' | 'avoidBefore'>,
): string[] => avoid.filter((entry) => !avoidBefore.includes(entry) || now.avoid.includes(entry))

/**
 * Replaces the menu with one that the AI has built, and archives the old one, which may have been written by hand. A
 * deputy's menu replaces it only when the senior coach approves.
 */
export function placeBuiltMenu(
  menu: EditedMenu,
  { plan, dayTargets = menu.now.day_targets, avoid, avoidBefore, isCut = false }: PlacedMenu,
): void {
  const since = menu.now.avoid.filter((word) => !avoidBefore.includes(word))
  replaceMenu(menu, plan, {
    avoid: allAvoided(avoid, since),
    day_targets: dayTargets,
    archive:
      menu.page.isOwn || !menu.page.savesItself()
        ? undefined
        : withReplaced(menu.now.archive, withTargets(menu), `לפני בניית AI · ${date(new Date())}`),
  })
  menu.isCut = isCut
}

/** Changes a meal, whatever its index is by now. Does nothing if it was removed from the menu. */
export const changeMeal = (menu: EditedMenu, meal: Meal, change: Change<Meal>): void =>
  changePlan(menu, (plan) => replaced(plan, meal, change))

/** Returns the foods that are known so far. */
export const foodsOf = ({ page }: EditedMenu): Foods => page.library.now().foods

/** Changes a food of a meal's first option. */
export const changeItem = (menu: EditedMenu, meal: Meal, item: MealItem, change: Change<MealItem>): void =>
  changeMeal(menu, meal, (now) => ({ ...now, items: replaced(itemsOf(menu, now), item, change) }))

/** Returns the foods of a meal, including a new one that has no name yet. */
export function itemsOf({ open }: EditedMenu, meal: Meal): MealItem[] {
  const { added, fields } = open
  const joins = added && open.meal === keyOf(meal) && fields === keyOf(added)
  return joins && indexOf(meal.items, added) < 0 ? [...meal.items, added] : meal.items
}

/** Returns the current version of a meal. The one that a line was rendered with may be outdated. */
export const latest = ({ now }: EditedMenu, meal: Meal): Meal => now.plan[indexOf(now.plan, meal)] ?? meal

export function latestItem(menu: EditedMenu, meal: Meal, item: MealItem): MealItem {
  const items = itemsOf(menu, latest(menu, meal))
  return items[indexOf(items, item)] ?? item
}

export const isOpen = ({ open }: EditedMenu, record: object): boolean =>
  [open.meal, open.fields].includes(keyOf(record))

export const setOpen = (menu: EditedMenu, open: Partial<Open>): void =>
  update(menu, { open: { ...menu.open, ...open } })
