/** Opens, adds and removes the meals of a menu and their foods. */
import { type Meal, type MealItem, newItem, newMeal } from '../../../domain/nutrition/menu.ts'
import { redraw } from '../../ui/draw.ts'
import { elementOf, idOf, indexOf, keyOf } from '../../ui/records.ts'
import { toast } from '../../ui/toast.ts'
import { fillInAtOnce, keepPosition, showOpened } from '../../ui/under-thumb.ts'
import { changeMeal, changePlan, type EditedMenu, isOpen, latest, setOpen } from './menu.ts'

/** Opens or closes a meal. Opening one closes the others. */
export const toggleMealCollapse = (menu: EditedMenu, meal: Meal): void =>
  keepPosition(`#${idOf(meal)}`, () =>
    setOpen(menu, { meal: isOpen(menu, meal) ? 0 : keyOf(meal), fields: 0, option: 0, role: null }),
  )

/** Opens the fields of a food, or those of the meal itself. */
export function toggleFields(menu: EditedMenu, record: Meal | MealItem): void {
  keepPosition(`#${idOf(record)}`, () =>
    setOpen(menu, { fields: menu.open.fields === keyOf(record) ? 0 : keyOf(record) }),
  )
  if (menu.open.fields) void showOpened(() => elementOf(record))
}

export function addMeal(menu: EditedMenu): void {
  const meal = newMeal()
  changePlan(menu, (plan) => [...plan, meal])
  setOpen(menu, { meal: keyOf(meal), fields: keyOf(meal), option: 0, role: null })
  fillInAtOnce(() => elementOf(meal))
}

/** Removes a meal without asking first: the notice that follows offers to undo it. */
export function removeMeal(menu: EditedMenu, meal: Meal): void {
  const index = indexOf(menu.now.plan, meal)
  const removed = menu.now.plan[index]
  if (!removed) return
  changePlan(menu, (plan) => plan.toSpliced(index, 1))
  offerUndo(menu, `${removed.meal.trim() || 'הארוחה'}: הוסרה`, () =>
    changePlan(menu, (plan) => plan.toSpliced(index, 0, removed)),
  )
}

export function addItem(menu: EditedMenu, meal: Meal): void {
  const item = newItem()
  setOpen(menu, { meal: keyOf(meal), fields: keyOf(item), added: item })
  fillInAtOnce(() => elementOf(item))
}

/** Moves the focus on after the last food: to "add meal" if this is the last meal, otherwise to "add food". */
export function endMeal(menu: EditedMenu, meal: Meal): void {
  setOpen(menu, { fields: 0 })
  redraw()
  const element = elementOf(meal)
  const isLast = indexOf(menu.now.plan, meal) === menu.now.plan.length - 1
  const next = isLast ? element?.parentElement?.querySelector<HTMLElement>('.menu-end .button') : null
  ;(next ?? element?.querySelector<HTMLElement>('.add-food'))?.focus()
}

export function removeItem(menu: EditedMenu, meal: Meal, item: MealItem): void {
  setOpen(menu, { fields: 0 })
  const { items } = latest(menu, meal)
  const index = indexOf(items, item)
  const removed = items[index]
  if (!removed) return
  changeMeal(menu, meal, (now) => ({ ...now, items: now.items.toSpliced(index, 1) }))
  offerUndo(menu, `${removed.food.trim() || 'המזון'}: הוסר`, () =>
    changeMeal(menu, meal, (now) => ({ ...now, items: now.items.toSpliced(index, 0, removed) })),
  )
}

export const offerUndo = ({ page }: EditedMenu, notice: string, undo: () => void): void =>
  toast(notice, 'info', { action: { label: 'בטל', run: undo, stillApplies: page.isOpen } })
