/** The menus on trainees' cards, one for each opening of a card. */
import { nameOf } from '../../../../domain/address.ts'
import { stripNonMeals } from '../../../../domain/nutrition/menu.ts'
import { refusal } from '../../../rows/answers.ts'
import { changePerson } from '../../../rows/latest.ts'
import type { Person } from '../../../shared/libraries/files.ts'
import { foodSource, menuWriter, ownFoods } from '../../../shared/libraries/foods.ts'
import { openFoodAdd } from '../../../shared/libraries/own-food.ts'
import {
  type EditedMenu,
  type MenuPage,
  newMenu,
  replaceMenu,
  targetsIn,
} from '../../../shared/menu-editor/menu.ts'
import { saveNow, watchMenu } from '../../../shared/menu-editor/saving.ts'
import { jumpTo } from '../../../ui/fold.ts'
import type { MenuItem } from '../../../ui/menu.ts'
import { recordOf } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { type Card, cardIsOpen, openCard } from '../../card.ts'
import { mayEdit, NO_ACCESS, requireChange, requireEdit } from '../../edit-rights.ts'
import { formOf, storedElsewhere } from '../../profile-form.ts'
import { me, panel } from '../../state.ts'
import { openTemplates, saveAsTemplate, type TemplateEditor } from '../../templates.ts'
import { proposedAvoid, saveNutritionFor, storedMenu } from './save.ts'

/** Whose own foods the menu may contain: the coach's, and never those of a deputy, which the trainee can't see. */
export const writerOf = recordOf((card: Card): Person => {
  // A coach who isn't a deputy gets `me`. For a deputy, the writer is looked up from the trainee's
  // record instead, and `ownFoods.begin` is called for that person before anyone asks for the
  // foods.
  if (!card.isDeputy) return me
  const senior = { email: menuWriter(card.trainee) }
  ownFoods.begin(senior)
  return senior
})

/**
 * Builds a separate menu on each call. `handOver` in builder.ts needs that when the card is
 * closed: the built menu is then read and saved without using the one that `menuOf` gives for that
 * card.
 */
export const newMenuOf = (card: Card): EditedMenu => newMenu(pageOf(card))
export const menuOf = recordOf(newMenuOf)

/**
 * Connects the shared menu editor to one card. `document` is taken once, so the editor reads the
 * same stored plan that `saveNutritionFor` later saves to, or whose `seen()` goes into a deputy's
 * proposal.
 */
function pageOf(card: Card): MenuPage {
  const document = storedMenu(card)
  return {
    name: nameOf(card.trainee),
    document,
    isOpen: card.isOpen,
    mayEdit,
    requireEdit,
    requireChange: () => requireChange(card.email),
    // A deputy's menu must not save itself: `saveNutritionFor` answers a deputy's silent save with
    // "nothing", and only an explicit save sends a proposal.
    savesItself: () => panel.canEdit && !card.isDeputy,
    ...(card.isDeputy && { proposedAvoid: () => proposedAvoid(card) }),
    library: foodSource(writerOf(card)),
    addFood(name, added) {
      // Checked before the edit rights, so that a deputy is told the real reason.
      if (card.isDeputy) return toast('רק המאמן הבכיר מוסיף מוצרים למאגר', 'err')
      if (requireEdit()) openFoodAdd(me, name, added)
    },
    // Read from the form at each call, so values typed there count before they are stored.
    targets: () => targetsIn(formOf(card).typed),
    person: () => formOf(card).typed,
    setTargets: async (targets) =>
      refusal(await changePerson('clients', card.email, targets, card.trainee), NO_ACCESS),
    showTargets: (targets) => storedElsewhere(card, targets),
    tools: menuTemplates,
    save: (...args) => saveNutritionFor(card, document, ...args),
  }
}

/** Applying a template doesn't save the menu: the coach checks and saves it. */
function menuTemplates(menu: EditedMenu): MenuItem[] {
  const editor: TemplateEditor = {
    kind: 'nutrition',
    current: () => menu.now.plan,
    async replace(meals) {
      await saveNow(menu) // otherwise a pending save would store the template
      replaceMenu(menu, stripNonMeals(meals).plan)
      jumpTo('menu')
    },
  }
  const save = { icon: '💾', label: 'שמור כתבנית', run: () => void saveAsTemplate(editor) }
  // An empty plan can't be saved as a template, but templates can still be opened.
  return [
    ...(menu.now.plan.length ? [save] : []),
    { icon: '📚', label: 'תבניות', run: () => openTemplates(editor) },
  ]
}

// Passes a function, not a menu, because the open card changes. It gives null while no card is
// open.
watchMenu(() => (cardIsOpen() ? menuOf(openCard()) : null))
