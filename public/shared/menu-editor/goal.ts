/** The goal that the AI builds a menu for. Choosing one never changes the goal on the trainee's card. */
import { html, type TemplateResult } from 'lit-html'
import { goalHint, MENU_GOALS, menuGoalOf } from '../../../domain/nutrition/menu-goal.ts'
import { choice } from '../../ui/tabs.ts'
import { type EditedMenu, setOpen } from './menu.ts'

const goals = Object.entries(MENU_GOALS)

/**
 * Returns the goal chosen for the build. A choice is dropped when the goal on the card changes; then, and without a
 * choice, the goal follows from the card. If the result is empty, the builder uses the card's goal as it is.
 */
export function goalForBuild({ open, page }: EditedMenu): string {
  const { goal } = page.targets()
  return open.goal?.cardGoal === goal ? open.goal.chosen : menuGoalOf(goal)
}

export function renderGoalSwitch(menu: EditedMenu): TemplateResult {
  const cardGoal = menu.page.targets().goal
  const chosen = goalForBuild(menu)
  const hint = goalHint(chosen, cardGoal, !!menu.page.isOwn)
  return html`
    <div class="stack">
      ${choice({
        label: '🎯 מטרת התפריט',
        chosen,
        choices: goals,
        choose: (goal) => setOpen(menu, { goal: { chosen: goal, cardGoal } }),
      })}
      <small class=${`tone ${hint.tone}`}>${hint.text}</small>
    </div>`
}
