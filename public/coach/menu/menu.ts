/**
 * The menus of the panel's trainees, one for each opening of a card.
 *
 * A builder takes the card at the press and keeps it. `mayTakeMenu(card)` says whether there is a menu to replace:
 * one that could not be read takes none. The finished menu goes to `handOver(card, plan)`, which knows whether the
 * trainee's card is open, also opened anew, and where the menu goes if it is not.
 */
import { findFood } from '../../../domain/nutrition/foods.ts'
import type { Meal } from '../../../domain/nutrition/menu.ts'
import {
  changePlan,
  type EditedMenu,
  type MenuPage,
  type MenuTargets,
  newMenu,
  readMenu,
} from '../../shared/menu-editor/menu.ts'
import { saveNutrition, watchMenu } from '../../shared/menu-editor/saving.ts'
import { recordOf } from '../../ui/sections.ts'
import { type Card, cardIsOpen, openCard } from '../card/card.ts'
import { mayEdit } from '../edit-rights.ts'
import { foodLibrary } from '../foods/library.ts'
import { formOf } from '../profile/form.ts'
import { panel } from '../state.ts'
import { saveNutritionFor, storedMenu } from './save.ts'

export const menuOf = recordOf((card: Card): EditedMenu => newMenu(pageOf(card)))

function pageOf(card: Card): MenuPage {
  const document = storedMenu(card)
  return {
    document,
    isOpen: card.isOpen,
    mayEdit,
    savesItself: () => panel.canEdit && !card.isDeputy,
    library: foodLibrary,
    findFood: (name) => findFood(name, foodLibrary().foods),
    targets: () => targetsOf(card),
    save: (menu, silent) => saveNutritionFor(card, menu, silent, document),
  }
}

function targetsOf(card: Card): MenuTargets {
  const { goal, target_calories, target_protein, target_carbs, target_fat } = formOf(card).typed
  const whole = (typed: number | null) => Math.trunc(typed ?? 0)
  return {
    goal: goal ?? '',
    calories: whole(target_calories),
    protein: whole(target_protein),
    carbs: whole(target_carbs),
    fat: whole(target_fat),
  }
}

watchMenu(() => (cardIsOpen() ? menuOf(openCard()) : null))

export const mayTakeMenu = (card: Card): boolean => mayEdit() && menuOf(card).read === 'loaded'

export type HandedOver =
  /** It is stored. On his open card, if it is open, it stands in `menu`. */
  | { how: 'saved'; menu: EditedMenu | null }
  /** It stands on his open card and waits there for "שמור תפריט". */
  | { how: 'waits'; menu: EditedMenu }
  /** His card was left, and nothing is stored: pay the charge back, and name him. */
  | { how: 'lost' }

/** Puts a built menu in the place of the trainee's own, and saves it. Says nothing: that is the builder's. */
export async function handOver(card: Card, plan: Meal[]): Promise<HandedOver> {
  const menu = cardIsOpen() && openCard().email === card.email ? menuOf(openCard()) : null
  if (menu && menu.read !== 'loaded') await readMenu(menu) // his card was opened anew just now
  if (menu?.read === 'loaded' && menu.page.isOpen()) {
    changePlan(menu, () => plan, 'placed')
    return { how: (await saveNutrition(menu, true)) ? 'saved' : 'waits', menu }
  }
  const { how } = await saveNutritionFor(card, { plan }, true)
  return how === 'saved' ? { how, menu: null } : { how: 'lost' }
}
