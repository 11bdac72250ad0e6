/**
 * The menus of the panel's trainees, one for each opening of a card.
 *
 * A builder takes the card at the press and keeps it. `mayTakeMenu(card)` says whether there is a menu to replace:
 * one that could not be read takes none. The finished menu goes to `handOver(card, plan)`, which knows whether the
 * trainee's card is open, also opened anew, and where the menu goes if it is not.
 */
import { findFood } from '../../../../domain/nutrition/foods.ts'
import { type Meal, stripNonMeals, type Values } from '../../../../domain/nutrition/menu.ts'
import { sb } from '../../../backend.ts'
import {
  type EditedMenu,
  type MenuPage,
  type MenuTargets,
  newMenu,
  readMenu,
  replaceMenu,
} from '../../../shared/menu-editor/menu.ts'
import { saveNutrition, watchMenu } from '../../../shared/menu-editor/saving.ts'
import { syncMenuToClientTargets } from '../../../shared/menu-editor/targets.ts'
import { jumpTo } from '../../../ui/fold.ts'
import type { MenuItem } from '../../../ui/menu.ts'
import { recordOf } from '../../../ui/sections.ts'
import { type Card, cardIsOpen, openCard, openCardOf } from '../../card.ts'
import { mayChange, mayEdit, refusal, requireChange, requireEdit } from '../../edit-rights.ts'
import { openTemplates, saveAsTemplate, type TemplateEditor } from '../../panel/templates/templates.ts'
import { changeTrainee, panel } from '../../state.ts'
import { formOf, type } from '../../trainee/profile/form.ts'
import { openFoodAdd } from '../foods/form.ts'
import { foodLibrary } from '../foods/library.ts'
import { saveNutritionFor, storedMenu } from './save.ts'

export const menuOf = recordOf((card: Card): EditedMenu => newMenu(pageOf(card)))

function pageOf(card: Card): MenuPage {
  const document = storedMenu(card)
  return {
    document,
    isOpen: card.isOpen,
    mayEdit,
    requireEdit,
    requireChange: () => requireChange(card.email),
    savesItself: () => panel.canEdit && !card.isDeputy,
    library: foodLibrary,
    findFood: (name) => findFood(name, foodLibrary().foods),
    addFood: openFoodAdd,
    targets: () => targetsOf(card),
    setTargets: (targets) => setTargets(card, targets),
    tools: menuTemplates,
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

/** They take the place of what is typed there, or the next save of the form would bring the old ones back. */
async function setTargets(card: Card, { calories, protein, carbs, fat }: Values): Promise<string | null> {
  if (!mayChange(card.email)) return 'אין הרשאה למתאמן הזה'
  const targets = {
    target_calories: calories || null,
    target_protein: protein || null,
    target_carbs: carbs || null,
    target_fat: fat || null,
  }
  const answer = await sb.from('clients').update(targets).eq('email', card.email).returning('email')
  const why = refusal(answer)
  if (why !== null) return why
  changeTrainee(card.email, targets)
  if (card.isOpen()) type(formOf(card), targets)
  return null
}

/** A template waits for the coach to look at it and save. */
function menuTemplates(menu: EditedMenu): MenuItem[] {
  const editor: TemplateEditor = {
    kind: 'nutrition',
    current: () => menu.now.plan,
    replace(meals) {
      replaceMenu(menu, stripNonMeals(meals).plan)
      jumpTo('menu')
      return syncMenuToClientTargets(menu, true)
    },
  }
  const save = { icon: '💾', label: 'שמור כתבנית', run: () => void saveAsTemplate(editor) }
  return [
    ...(menu.now.plan.length ? [save] : []),
    { icon: '📚', label: 'תבניות', run: () => openTemplates(editor) },
  ]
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
  const open = openCardOf(card)
  const menu = open && menuOf(open)
  if (menu && menu.read !== 'loaded') await readMenu(menu) // his card was opened anew just now
  if (menu?.read === 'loaded' && menu.page.isOpen()) {
    replaceMenu(menu, plan)
    return { how: (await saveNutrition(menu, true)) ? 'saved' : 'waits', menu }
  }
  const { how } = await saveNutritionFor(card, { plan }, true)
  return how === 'saved' ? { how, menu: null } : { how: 'lost' }
}
