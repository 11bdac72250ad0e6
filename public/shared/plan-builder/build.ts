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
import { counted } from '../../ui/numbers.ts'
import type { Build, Built } from '../ai/builds.ts'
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
interface PlanOrder<Delivered> {
  request: PlanRequest
  build: Build
  /** What else the AI is told about the trainee. */
  about?: string
  /** The default week, which the AI follows; empty: none. */
  template: string
  /** Built by the rules for powerlifting. */
  isPL: boolean
  /** Said while the AI works. */
  working: string
  /** All exercises, once they are read. */
  library(): Promise<readonly LibraryExercise[]>
  /**
   * Brings the days to the trainee, or throws why they are lost: then they are paid back. `charge` goes with them when
   * they are stored.
   */
  deliver(days: Day[], charge?: Charge): Promise<Delivered>
}

/** Has a plan built, paid for and delivered. Null when it did not start, as in `runBuild`. */
export function orderPlan<Delivered>(
  order: PlanOrder<Delivered>,
): Promise<Built<{ plan: AnsweredPlan; delivered: Delivered }> | null> {
  const { request, build, about, template, isPL, working, library, deliver } = order
  const { text, files, workouts, focus } = request
  const picked = planPickerLine(workouts, focus)
  const pickerLine = about ? `${picked}\n${about}` : picked
  const question = { request: text.trim(), files, pickerLine, template, isPL }
  return buildFrom(request, build, async (say, charge) => {
    say(working)
    const code = import('./answer.ts').catch(() => {
      throw new Error('קובץ בניית התוכנית לא נטען — רענן את הדף')
    })
    const [{ buildPlan }, exercises] = await Promise.all([code, library()])
    const plan = await buildPlan(question, exercises)
    return { plan, delivered: await deliver(plan.days, charge) }
  })
}

interface AskedPlan extends Pick<PlanOrder<void>, 'request' | 'build' | 'template' | 'library' | 'deliver'> {
  goal: string | null
  /** Says how it went to whoever asked, on whatever screen that is by then. */
  tell(text: string, kind: Told['kind']): void
}

/** True: there is a new plan in the editor. If not, whoever asked knows why. */
export async function generatePlanWithAI({ goal, template, tell, ...order }: AskedPlan): Promise<boolean> {
  const request = order.request.text.trim()
  if (!request) {
    tell('יש לתאר את התוכנית קודם', 'err')
    return false
  }
  const built = await orderPlan({
    ...order,
    template: hasCustomStructure(request) ? '' : template,
    isPL: isPowerlifting(goal, request),
    working: `Claude חושב... (${PLAN_COST} טוקנים)`,
  })
  if (!built) return false
  if (built.error !== null) tell(built.error, 'err')
  else tell(...toldOf(built.result.plan))
  return built.error === null
}

const NAMED = 3

function toldOf({ days, unknown }: AnsweredPlan): [text: string, kind: Told['kind']] {
  if (!unknown.length)
    return [`✓ ${counted(days.length, 'יום אימון אחד נבנה', 'ימי אימון נבנו')} — כל התרגילים זוהו ✓`, 'ok']
  const more = unknown.length > NAMED ? ` ועוד ${unknown.length - NAMED}` : ''
  const some = unknown.slice(0, NAMED).join(', ') + more
  const missing = `${unknown.length} תרגיל/ים לא זוהו במאגר (${some})`
  return [`⚠ ${days.length} ימים נבנו — ${missing}. בדוק ידנית 🎬`, 'warn']
}
