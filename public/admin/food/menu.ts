/** A trainee's menu on the console: connects the coaches' menu editor to the platform's foods. */
import { nameOf } from '../../../domain/address.ts'
import { refusal } from '../../rows/answers.ts'
import { changePerson } from '../../rows/latest.ts'
import type { Person } from '../../shared/libraries/files.ts'
import { menuWriter } from '../../shared/libraries/foods.ts'
import { type EditedMenu, type MenuPage, newMenu, targetsIn } from '../../shared/menu-editor/menu.ts'
import { watchMenu } from '../../shared/menu-editor/saving.ts'
import { storedPlan, tellSaved } from '../../shared/plans/stored.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { type Card, formOf, openCard, storedElsewhere, traineeRow } from '../trainees/opening.ts'
import { ownersFoods } from './library.ts'

/** Whose own foods the menu may contain: those of the trainee's present coach. */
export const writerOf = recordOf(
  (card: Card): Person => ({
    // A getter, so the row is looked up at each read. The email is '' while the row is unknown,
    // and a change of coach takes effect without a new Person.
    get email() {
      const row = traineeRow.of(card)
      return row ? menuWriter(row) : ''
    },
  }),
)

export const menuOf = recordOf((card: Card): EditedMenu => newMenu(pageOf(card)))

function pageOf(card: Card): MenuPage {
  const { email } = card
  // The row may not be known yet, so nameOf then gets an empty name with the email. The name is
  // settled here, once, while the targets and the person below are read anew at each call.
  const name = nameOf(traineeRow.of(card) ?? { name: '', email })
  const document = storedPlan('nutrition_plans', { email, name })
  return {
    name,
    document,
    isOpen: card.isOpen,
    mayEdit: () => true,
    requireEdit: () => true,
    requireChange: () => true,
    savesItself: () => true,
    library: ownersFoods(writerOf(card)),
    addFood: () => toast('הוספת מוצר למאגר נעשית מפאנל המאמן', 'err'),
    // Comes from what is typed in the card's form, so values that are not saved yet count too.
    targets: () => targetsIn(formOf(card).typed),
    person: () => formOf(card).typed,
    // Resolves to null when the change is stored, and otherwise to the reason as text.
    setTargets: async (targets) =>
      refusal(await changePerson('clients', card.email, targets), 'המתאמן לא נמצא'),
    showTargets: (targets) => storedElsewhere(card, targets),
    async save(menu, silent, _isNew, targets) {
      // Saves through the same document that the page exposes. A silent save differs only in
      // showing no message, and the caller gets the result in both cases.
      const saved = await document.save(menu, targets)
      if (!silent) tellSaved(saved, 'תפריט נשמר ✓')
      return saved
    },
  }
}

// Asks for the open card at each call. Without one it returns that empty value, so menuOf never
// runs without a card.
watchMenu(() => {
  const card = openCard()
  return card && menuOf(card)
})
