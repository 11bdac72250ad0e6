/** Has the AI build the trainee's own plan and menu, paid from their own credits. */
import type { TemplateResult } from 'lit-html'
import type { Day } from '../../domain/training/plan.ts'
import { PDF_OR_IMAGES } from '../shared/ai/plan-files.ts'
import { isUnsent, showMessageIn } from '../shared/ai/request-box.ts'
import type { Charge } from '../shared/credits/wallet.ts'
import { wholeLibrary } from '../shared/libraries/exercises.ts'
import { wholeFoods } from '../shared/libraries/foods.ts'
import type { BuiltMenu } from '../shared/menu-builder/answer.ts'
import { menuBuilder } from '../shared/menu-builder/box.ts'
import {
  type Delivered,
  generateNutritionWithAI,
  menuBuild,
  newMenuRequest,
} from '../shared/menu-builder/build.ts'
import { placeBuiltMenu } from '../shared/menu-editor/menu.ts'
import { saveNow, saveNutrition } from '../shared/menu-editor/saving.ts'
import { planBuilder } from '../shared/plan-builder/box.ts'
import { generatePlanWithAI, newPlanRequest, planBuild } from '../shared/plan-builder/build.ts'
import { changePlan } from '../shared/training-editor/plan.ts'
import { saveTraining } from '../shared/training-editor/saving.ts'
import { recordOf } from '../ui/sections.ts'
import { toast } from '../ui/toast.ts'
import { watchUnsaved } from '../ui/unsaved.ts'
import { currentSelf, type Self } from './self.ts'

/**
 * Each self must keep leading to the same request: the box, the run and the messages each look it
 * up anew.
 */
const planRequestOf = recordOf((_self: Self) => newPlanRequest())
/**
 * Exported because the page also writes the text of a handed-over request into it, which
 * `buildMenu` then reads.
 */
export const menuRequestOf = recordOf((_self: Self) => newMenuRequest())

// A typed request that was never sent counts as unsaved work. Before the row is read there is no
// self, and so nothing to lose.
watchUnsaved({
  isUnsaved() {
    const self = currentSelf()
    return !!self && (isUnsent(planRequestOf(self)) || isUnsent(menuRequestOf(self)))
  },
})

export const planBuilderOf = (self: Self): TemplateResult =>
  planBuilder({
    request: planRequestOf(self),
    build: planBuild(self.row.email),
    trainee: self.row,
    attach: { label: '📎 צרף תוכנית / תמונות (עד 5)', wanted: PDF_OR_IMAGES },
    // While the plan or the menu is unread, `requireEdit` shows a message and returns false, so no
    // build starts.
    run: () =>
      self.plan.page.requireEdit() &&
      generatePlanWithAI({
        request: planRequestOf(self),
        build: planBuild(self.row.email),
        trainee: self.row,
        hasPlan: self.plan.now.active.length > 0,
        goal: self.row.goal,
        template: '',
        library: () => wholeLibrary(self.me),
        deliver: (days, charge) => takeDays(self, days, charge),
        tell: (text, kind) => showMessageIn(planRequestOf(self), text, kind),
      }),
  })

/** Saves a first plan at once, because it is paid for. Only a press on "שמור" replaces a plan that is stored already. */
async function takeDays(self: Self, days: Day[], charge?: Charge): Promise<void> {
  const { plan } = self
  // Judged by the stored plan, not by the one on screen. With no stored day, the built days are
  // saved at once, even if the editor already held some.
  const isFirst = !plan.stored.active.length
  // Must come before the save, which sends the ids of the charges listed at that moment. If the
  // save fails, the charge stays listed and goes with the next one.
  if (charge) self.unpaid.plan.push(charge)
  changePlan(plan, (now) => ({ ...now, active: days }))
  if (!isFirst) return toast('התוכנית החדשה עוד לא נשמרה — לחץ "שמור" כדי להחליף את הקודמת')
  // The `true` silences the save's own message, so that only one of these two shows.
  if (await saveTraining(plan, true)) toast('התוכנית נשמרה אוטומטית ✓')
  else toast('התוכנית נבנתה אבל לא נשמרה — לחץ "שמור"', 'err')
}

export const menuBuilderOf = (self: Self): TemplateResult =>
  menuBuilder({
    menu: self.menu,
    request: menuRequestOf(self),
    build: menuBuild(self.row.email),
    attach: { label: '📎 צרף תפריט / תמונות (עד 5)', wanted: PDF_OR_IMAGES },
    run: () => buildMenu(self),
  })

/**
 * Serves both the button in the box and the build that the page starts by itself, so the check for
 * a complete read stands here.
 */
export const buildMenu = (self: Self): unknown =>
  self.menu.page.requireEdit() &&
  generateNutritionWithAI({
    request: menuRequestOf(self),
    build: menuBuild(self.row.email),
    menu: self.menu,
    foods: () => wholeFoods(self.me),
    deliver: (built, charge) => takeMenu(self, built, charge),
    tell: (text, kind) => showMessageIn(menuRequestOf(self), text, kind),
  })

/** As with the plan, only a press on "שמור תפריט" replaces a menu that is stored already. */
async function takeMenu({ menu, unpaid }: Self, built: BuiltMenu, charge?: Charge): Promise<Delivered> {
  await saveNow(menu) // edits of the old menu
  // Read after the wait, because the edits saved just now may have become a stored menu. The built
  // one then waits for the button.
  const isFirst = !menu.stored.plan.length
  // Listed only after the old menu's edits are saved. Otherwise that save would send this charge
  // and strike it off, though the built menu isn't stored yet.
  if (charge) unpaid.menu.push(charge)
  placeBuiltMenu(menu, built)
  // For a later menu the save isn't even tried. A first menu whose save fails also "waits", with
  // its charge still listed.
  return { how: isFirst && (await saveNutrition(menu, true)) ? 'saved' : 'waits', menu }
}
