/** The goal that the AI builds a menu for. Choosing one never changes the goal on the trainee's card. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { adviceOnMenu } from '../../../domain/fat-loss.ts'
import { goalAsked, isGoalRefused } from '../../../domain/goal.ts'
import { goalHint, MENU_GOALS, menuGoalOf } from '../../../domain/nutrition/menu-goal.ts'
import { caloriesWritten } from '../../../domain/nutrition/menu-request.ts'
import { choice } from '../../ui/tabs.ts'
import { type EditedMenu, setOpen } from './menu.ts'

const goals = Object.entries(MENU_GOALS)

/** Returns the goal chosen here, or an empty text. A choice is dropped when the goal on the card changes. */
const chosenGoal = ({ open, page }: EditedMenu): string =>
  open.goal?.cardGoal === page.targets().goal ? open.goal.chosen : ''

/** Returns the goal for the AI. Unless it was chosen, the AI finds out whether the request names another one. */
export function goalForBuild(menu: EditedMenu): { goal: string; isGoalChosen: boolean } {
  const chosen = chosenGoal(menu)
  return { goal: chosen || menu.page.targets().goal, isGoalChosen: !!chosen }
}

/** Returns the goal that the menu will probably have: the chosen one, or the request's, or the card's unless that is ruled out. */
function likelyGoal(menu: EditedMenu, request: string): string {
  const { goal } = menu.page.targets()
  return chosenGoal(menu) || goalAsked(request) || (isGoalRefused(request, goal) ? '' : goal)
}

/** Returns what speaks against building the requested menu, or null. */
export const adviceOnRequest = (menu: EditedMenu, request: string): string | null =>
  adviceOnMenu(menu.page.person(), {
    goals: [likelyGoal(menu, request), goalAsked(request)],
    calories: caloriesWritten(request),
  })

export function renderGoalSwitch(menu: EditedMenu, request: string): TemplateResult {
  const cardGoal = menu.page.targets().goal
  const chosen = menuGoalOf(likelyGoal(menu, request))
  const hint = goalHint(chosen, cardGoal, !!menu.page.isOwn)
  const advice = adviceOnRequest(menu, request)
  return html`
    <div class="stack">
      ${choice({
        label: '🎯 מטרת התפריט',
        chosen,
        choices: goals,
        choose: (goal) => setOpen(menu, { goal: { chosen: goal, cardGoal } }),
      })}
      <small class=${`tone ${hint.tone}`}>${hint.text}</small>
      ${advice ? html`<p class="tone warn">⚠️ ${advice}</p>` : nothing}
    </div>`
}
