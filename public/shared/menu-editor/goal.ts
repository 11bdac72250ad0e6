/** The goal that the AI builds a menu for. Choosing one never changes the goal on the trainee's card. */
import { html, type TemplateResult } from 'lit-html'
import { goalHint, MENU_GOALS, menuGoalOf } from '../../../domain/nutrition/menu-goal.ts'
import { goalAsked } from '../../../domain/nutrition/menu-request.ts'
import { choice } from '../../ui/tabs.ts'
import { type EditedMenu, setOpen } from './menu.ts'

const goals = Object.entries(MENU_GOALS)

/**
 * Returns the goal for the build: the chosen one, or else the one that the request names, or else the card's. A choice is
 * dropped when the goal on the card changes. If the result is empty, the builder uses the card's goal as it is.
 */
export function goalForBuild({ open, page }: EditedMenu, request: string): string {
  const { goal } = page.targets()
  return open.goal?.cardGoal === goal ? open.goal.chosen : goalAsked(request) || menuGoalOf(goal)
}

export function renderGoalSwitch(menu: EditedMenu, request: string): TemplateResult {
  const cardGoal = menu.page.targets().goal
  const chosen = goalForBuild(menu, request)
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
