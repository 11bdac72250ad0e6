/** A training plan built by the AI: from the press of the button to the editor of the trainee it was asked for. */
import { PLAN_COST } from '../../../domain/credits.ts'
import type { LibraryExercise } from '../../../domain/training/exercise-library.ts'
import type { Day } from '../../../domain/training/plan.ts'
import type { AnsweredPlan } from '../../../domain/training/plan-answer.ts'
import {
  hasCustomStructure,
  isPowerlifting,
  planPickerLine,
  recommendedWorkouts,
} from '../../../domain/training/plan-request.ts'
import type { Build } from '../ai/builds.ts'
import { type AiRequestBox, buildFrom, emptyBox, type Told } from '../ai/request-box.ts'
import type { Charge } from '../credits/wallet.ts'

/** What is asked for, on one opening of a trainee's card. */
export interface PlanRequest extends AiRequestBox {
  workouts: number
  /** A key of `FOCUS_HE`; empty: none. */
  focus: string
}

export const newPlanRequest = (gender: string | null): PlanRequest => ({
  ...emptyBox(),
  workouts: recommendedWorkouts(gender),
  focus: '',
})

export const planBuild = (email: string): Build => ({
  email,
  kind: 'plan',
  cost: { amount: PLAN_COST, label: 'תוכנית אימון', kind: 'plan', name: 'התוכנית' },
})

/** What the page says at the press: a moment later another trainee may be open there. */
interface AskedPlan {
  request: PlanRequest
  build: Build
  goal: string | null
  /** The week that a request gets which has none of its own; empty: none. */
  template: string
  /** All exercises, once they are read. */
  library(): Promise<readonly LibraryExercise[]>
  /**
   * Brings the days to the trainee's editor, or throws why they are lost: then they are paid back. `charge` goes with
   * them when they are stored.
   */
  deliver(days: Day[], charge?: Charge): Promise<void>
  /** Says how it went to whoever asked, on whatever screen that is by then. */
  tell(text: string, kind: Told['kind']): void
}

/** True: there is a new plan in the editor. If not, whoever asked knows why. */
export async function generatePlanWithAI(asked: AskedPlan): Promise<boolean> {
  const { build, library, deliver, tell } = asked
  const { text, files, workouts, focus } = asked.request
  const request = text.trim()
  if (!request) {
    tell('יש לתאר את התוכנית קודם', 'err')
    return false
  }
  const question = {
    request,
    files,
    pickerLine: planPickerLine(workouts, focus),
    template: hasCustomStructure(request) ? '' : asked.template,
    isPL: isPowerlifting(asked.goal, request),
  }
  const built = await buildFrom(asked.request, build, async (say, charge) => {
    say(`Claude חושב... (${PLAN_COST} טוקנים)`)
    const { buildPlan } = await import('./answer.ts').catch(() => {
      throw new Error('קובץ בניית התוכנית לא נטען — רענן את הדף')
    })
    const plan = await buildPlan(question, await library())
    await deliver(plan.days, charge)
    return plan
  })
  if (!built) return false
  if (built.error !== null) tell(built.error, 'err')
  else tell(...toldOf(built.result))
  return built.error === null
}

const NAMED = 3

function toldOf({ days, unknown }: AnsweredPlan): [text: string, kind: Told['kind']] {
  if (!unknown.length) return [`✓ ${days.length} ימי אימון נבנו — כל התרגילים זוהו ✓`, 'ok']
  const more = unknown.length > NAMED ? ` ועוד ${unknown.length - NAMED}` : ''
  const some = unknown.slice(0, NAMED).join(', ') + more
  const missing = `${unknown.length} תרגיל/ים לא זוהו במאגר (${some})`
  return [`⚠ ${days.length} ימים נבנו — ${missing}. בדוק ידנית 🎬`, 'warn']
}
