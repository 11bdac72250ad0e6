/** What a self-serve trainee asks the AI for, and the last message about it. */
import { type StatusMessage, showMessageIn } from '../../../shared/ai/request-box.ts'
import { newPlanRequest, type PlanRequest } from '../../../shared/plan-builder/build.ts'
import { app } from '../../state.ts'

export const GOALS = { cut: '🔥 חיטוב', mass: '💪 מסה', recomp: '⚖️ ריקומפוזיציה' } as const
export type Goal = keyof typeof GOALS

export const isGoal = (goal: string | null | undefined): goal is Goal => !!goal && Object.hasOwn(GOALS, goal)
export const profileGoal = (): string => app.clientData?.goal ?? ''

/** The goal for the next menu: the chosen one, or else the profile's, which the trainee may fill in later. */
export function menuGoal({ goal }: BuilderState): Goal | null {
  const inProfile = profileGoal()
  return goal ?? (isGoal(inProfile) ? inProfile : null)
}

/** Kept while the page is open. */
export interface BuilderState {
  /** The request for a plan. Its free text is also used for a menu. */
  request: PlanRequest
  /** The goal chosen for the next menu. It doesn't change the profile. */
  goal: Goal | null
}

export const newBuilderState = (): BuilderState => ({
  request: newPlanRequest(),
  goal: null,
})

export function tell(state: BuilderState, text: string, kind: StatusMessage['kind']): void {
  showMessageIn(state.request, text, kind)
}
