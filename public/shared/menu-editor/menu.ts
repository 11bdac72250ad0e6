/**
 * A trainee's menu while it is edited: one record for each opening of his card, so that nothing reaches another's.
 * The page hands in what only it knows; the editor knows no page. The menu, its meals and their food are replaced,
 * never changed in place: what was given to a save, a copy or an undo stays as it was.
 */
import type { Tables } from '../../../backend/client/client.ts'
import type { Library } from '../../../domain/nutrition/alternatives.ts'
import type { Food } from '../../../domain/nutrition/foods.ts'
import {
  type ArchivedMenu,
  type DayTargets,
  type Meal,
  type MealItem,
  type Role,
  readDayTargets,
  stripNonMeals,
  type Values,
} from '../../../domain/nutrition/menu.ts'
import { readMenuArchive, withReplaced } from '../../../domain/nutrition/menu-archive.ts'
import { reading } from '../../rows/reading.ts'
import { date } from '../../ui/dates.ts'
import { changed } from '../../ui/draw.ts'
import type { MenuItem } from '../../ui/menu.ts'
import { type Change, indexOf, keyOf, replaced } from '../../ui/records.ts'
import type { Saved, StoredPlan } from '../plans/stored.ts'

/** What is saved as one. */
export interface MenuDocument {
  plan: Meal[]
  dayTargets: DayTargets | null
  /** The menus before it. */
  archive: ArchivedMenu[]
}

/** A save that was not asked for by a press may not be a deputy's to make: then nothing is stored. */
export type MenuSaved = Saved<'nutrition_plans'> | { how: 'nothing' }

/** What the profile form says, saved or not. Empty targets are 0. */
interface MenuTargets extends Values {
  goal: string
}

type TargetColumns = Pick<
  Tables['clients']['row'],
  'goal' | 'target_calories' | 'target_protein' | 'target_carbs' | 'target_fat'
>

/** Of his row, or of the profile form. */
export function targetsIn(row: TargetColumns): MenuTargets {
  const whole = (value: number | null) => Math.trunc(value ?? 0)
  return {
    goal: row.goal ?? '',
    calories: whole(row.target_calories),
    protein: whole(row.target_protein),
    carbs: whole(row.target_carbs),
    fat: whole(row.target_fat),
  }
}

/** As his row keeps them: 0 is none. */
export const targetColumns = ({ calories, protein, carbs, fat }: Values) => ({
  target_calories: calories || null,
  target_protein: protein || null,
  target_carbs: carbs || null,
  target_fat: fat || null,
})

export interface MenuPage {
  /** The trainee's row. */
  document: StoredPlan<'nutrition_plans'>
  /** False once the trainee's card was left, or opened anew. */
  isOpen(): boolean
  /** The trainee edits his own menu: nothing is carried to others, and there is no archive. */
  isOwn?: true
  /** May the menu be changed here? Whoever may only read it gets no controls. */
  mayEdit(): boolean
  /** The same, said at a press; `requireChange` is for what a deputy can't propose. */
  requireEdit(): boolean
  requireChange(): boolean
  /** Does an edit save itself? A deputy's waits for his press. */
  savesItself(): boolean
  library(): Library
  findFood(name: string): Food | null
  /** A food that no list has: the form for it, or a notice. */
  addFood(name: string): void
  targets(): MenuTargets
  /** Puts the targets into the profile form and stores them. Why it failed, or null. */
  setTargets(targets: Values): Promise<string | null>
  /** What else can be done with the whole menu there. */
  tools?(menu: EditedMenu): MenuItem[]
  /**
   * Stores the menu, or proposes it; the archive comes along where it has changed. `silent`: nothing is said about how
   * it went.
   */
  save(menu: Omit<MenuDocument, 'archive'> & Partial<MenuDocument>, silent: boolean): Promise<MenuSaved>
}

export interface EditedMenu {
  readonly page: MenuPage
  /** Until then there is nothing to change, and nothing to save over. */
  isRead: boolean
  now: MenuDocument
  /** As it was last read or saved. */
  stored: MenuDocument
  /** The menu before its last merge of options. */
  mergeUndo: Meal[] | null
  open: Open
}

/** What stands open. Meals and food by their key; 0: none. */
interface Open {
  meal: number
  /** In the open meal: the fields of one food, or its own ones. */
  fields: number
  /** Which of its options, and the macro for which other foods are shown. */
  option: number
  role: Role | null
  /** The kind of meal whose options are to be merged. */
  merge: string
  /** The goal that was chosen for this menu, and the card's own at that time. */
  goal: { chosen: string; cardGoal: string } | null
  /** The amount that is being typed, while what is stored is written in full already; and its food before that. */
  amount: { item: number; text: string; before: MealItem } | null
  /** A food that is to be named: it joins the open meal with its first letter. */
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
  added: null,
}

const noMenu: MenuDocument = { plan: [], dayTargets: null, archive: [] }

export const newMenu = (page: MenuPage): EditedMenu => ({
  page,
  isRead: false,
  now: noMenu,
  stored: noMenu,
  mergeUndo: null,
  open: nothingOpen,
})

export const storedMenus = reading(async (menu: EditedMenu) => {
  const answer = await menu.page.document.read()
  if (!answer.error && !menu.isRead) takeStored(menu, answer.data)
  return answer
})

export const readMenu = async (menu: EditedMenu): Promise<unknown> =>
  menu.isRead ? undefined : storedMenus.load(menu)

export type StoredMenu = Pick<Tables['nutrition_plans']['row'], 'plan' | 'archive' | 'day_targets'>

/** Takes over a menu as it is stored: nothing, where the trainee has none. */
export function takeStored(menu: EditedMenu, row: StoredMenu | null): void {
  const now = {
    plan: stripNonMeals(row?.plan).plan,
    dayTargets: readDayTargets(row?.day_targets),
    archive: menu.page.isOwn ? [] : readMenuArchive(row?.archive),
  }
  Object.assign(menu, { isRead: true, now, stored: now, mergeUndo: null })
}

export const isUnsaved = ({ now, stored }: EditedMenu): boolean => now !== stored

/** An edit by hand, heard by what saves it by itself. */
let edited: (menu: EditedMenu) => void = () => {}
export const onEdit = (hear: typeof edited): void => {
  edited = hear
}

/** `placed`: a whole menu or meals came from elsewhere. They wait for the button, or for the next edit. */
type How = 'edited' | 'placed'

export function changeMenu(menu: EditedMenu, change: Change<MenuDocument>, how: How = 'edited'): void {
  const next = change(menu.now)
  if (next === menu.now || !menu.isRead) return
  menu.now = next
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

/** Another menu takes the place of the whole. An undo of the last merge would bring back the one that it replaced. */
export function replaceMenu(menu: EditedMenu, plan: Meal[], archive = menu.now.archive): void {
  changeMenu(menu, (now) => ({ ...now, plan, archive }), 'placed')
  Object.assign(menu, { mergeUndo: null, open: { ...nothingOpen, goal: menu.open.goal } })
}

/** What the archive calls a menu that the AI's took the place of. */
export const beforeBuild = (): string => `לפני בניית AI · ${date(new Date())}`

/** What the AI has built takes the place of a menu that may have been written by hand: that one goes to the archive. */
export const placeBuiltMenu = (menu: EditedMenu, plan: Meal[]): void =>
  replaceMenu(menu, plan, withReplaced(menu.now.archive, menu.now.plan, beforeBuild()))

/** Changes a meal, wherever it stands now. What has left the menu meanwhile is not changed. */
export const changeMeal = (menu: EditedMenu, meal: Meal, change: Change<Meal>): void =>
  changePlan(menu, (plan) => replaced(plan, meal, change))

/** Changes a food of a meal's first option. */
export const changeItem = (menu: EditedMenu, meal: Meal, item: MealItem, change: Change<MealItem>): void =>
  changeMeal(menu, meal, (now) => ({ ...now, items: replaced(itemsOf(menu, now), item, change) }))

/** The food of a meal, and the one that is being added to it. */
export function itemsOf({ open }: EditedMenu, meal: Meal): MealItem[] {
  const { added, fields } = open
  const joins = added && open.meal === keyOf(meal) && fields === keyOf(added)
  return joins && indexOf(meal.items, added) < 0 ? [...meal.items, added] : meal.items
}

/** The meal as it is now: what a line was drawn with may be older. */
export const latest = ({ now }: EditedMenu, meal: Meal): Meal => now.plan[indexOf(now.plan, meal)] ?? meal

/** Where it stands on the page. */
export const idOf = (record: object): string => `menu-${keyOf(record)}`

export const placeOf = (record: object): HTMLElement | null => document.getElementById(idOf(record))

export const isOpen = ({ open }: EditedMenu, record: object): boolean =>
  [open.meal, open.fields].includes(keyOf(record))

export function setOpen(menu: EditedMenu, open: Partial<Open>): void {
  menu.open = { ...menu.open, ...open }
  changed()
}
