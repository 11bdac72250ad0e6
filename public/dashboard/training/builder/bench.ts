/** What a trainee without a coach asks the AI for, and what was said about it. */
import { type Told, tellIn } from '../../../shared/ai/request-box.ts'
import { newPlanRequest, type PlanRequest } from '../../../shared/plan-builder/build.ts'
import { app } from '../../state.ts'

export const GOALS = { cut: '🔥 חיטוב', mass: '💪 מסה', recomp: '⚖️ ריקומפוזיציה' } as const
export type Goal = keyof typeof GOALS

export const isGoal = (goal: string | null | undefined): goal is Goal => !!goal && Object.hasOwn(GOALS, goal)
export const profileGoal = (): string => app.clientData?.goal ?? ''

/** As long as the page is open. */
export interface Bench {
  /** For a plan. Its words go along with a menu, too. */
  request: PlanRequest
  /** Of the next menu; the profile stays as it is. */
  goal: Goal | null
  /** What was told last is a plan that the trainee can look at. */
  hasPlan: boolean
}

export function newBench(): Bench {
  const goal = profileGoal()
  const request = newPlanRequest(app.clientData?.gender ?? null)
  return { request, goal: isGoal(goal) ? goal : null, hasPlan: false }
}

export function tell(bench: Bench, text: string, kind: Told['kind']): void {
  bench.hasPlan = false
  tellIn(bench.request, text, kind)
}
