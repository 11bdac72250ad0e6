/** For which goal the AI builds a menu, and how that fits the goal of whom it is for. */
import { html, type TemplateResult } from 'lit-html'
import { goalHint, NUTRI_GOALS } from '../../../domain/nutrition/menu-goal.ts'
import { choice } from '../../ui/tabs.ts'

const goals = Object.entries(NUTRI_GOALS)

interface GoalChoice {
  /** Empty: none yet. */
  chosen: string
  /** As his card, or his profile, has it. */
  cardGoal: string
  /** He builds for himself. */
  isOwn: boolean
  choose(goal: string): void
}

export function goalChoice({ chosen, cardGoal, isOwn, choose }: GoalChoice): TemplateResult {
  const { text, tone } = goalHint(chosen, cardGoal, isOwn)
  return html`
    <div class="stack">
      ${choice({ label: '🎯 מטרת התפריט', chosen, choices: goals, choose })}
      <small class=${tone === 'quiet' ? 'quiet' : `tone ${tone}`}>${text}</small>
    </div>`
}
