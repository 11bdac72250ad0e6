/** For which goal the AI builds: the first thing in its box. The card itself is never changed by it. */
import type { TemplateResult } from 'lit-html'
import { menuGoalOf } from '../../../domain/nutrition/menu-goal.ts'
import { goalChoice } from '../menu-builder/goal-choice.ts'
import { type EditedMenu, setOpen } from './menu.ts'

/**
 * What was chosen here, for as long as the card's own goal stays the same; else what follows from that. Empty: the
 * builder goes by the card.
 */
export function nutriGoalForBuild({ open, page }: EditedMenu): string {
  const { goal } = page.targets()
  return open.goal?.cardGoal === goal ? open.goal.chosen : menuGoalOf(goal)
}

export function renderGoalSwitch(menu: EditedMenu): TemplateResult {
  const cardGoal = menu.page.targets().goal
  return goalChoice({
    chosen: nutriGoalForBuild(menu),
    cardGoal,
    isOwn: !!menu.page.isOwn,
    choose: (goal) => setOpen(menu, { goal: { chosen: goal, cardGoal } }),
  })
}
