/** For which goal the AI builds: the first thing in its box. The card itself is never changed by it. */
import { html, type TemplateResult } from 'lit-html'
import { goalHint, menuGoalOf, NUTRI_GOALS } from '../../../domain/nutrition/menu-goal.ts'
import { choice } from '../../ui/tabs.ts'
import { type EditedMenu, setOpen } from './menu.ts'

const goals = Object.entries(NUTRI_GOALS)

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
  const chosen = nutriGoalForBuild(menu)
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
