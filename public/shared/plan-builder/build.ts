/** Runs an AI build of a training plan, and delivers the plan to the trainee it was requested for. */
import type { Answer } from '../../../backend/client/client.ts'
import { PLAN_COST } from '../../../domain/credits.ts'
import { counted } from '../../../domain/numbers.ts'
import type { LibraryExercise } from '../../../domain/training/exercise-library.ts'
import { injuryLines } from '../../../domain/training/injuries.ts'
import type { Day } from '../../../domain/training/plan.ts'
import { isPowerlifting, type PlannedFor, planPickerLine } from '../../../domain/training/plan-request.ts'
import type { Build, Built } from '../ai/builds.ts'
import { type AiRequestBox, buildFrom, emptyBox, type StatusMessage } from '../ai/request-box.ts'
import type { Charge } from '../credits/wallet.ts'
import type { BuiltPlan } from './answer.ts'

/** The request form. Each opening of a trainee's card has its own. */
export interface PlanRequest extends AiRequestBox {
  /** Null while nobody has chosen a number: then the request's own number counts. */
  workouts: number | null
  /** A key of `FOCUS_HE`, or empty for no emphasis. */
  focus: string
  /** The request is for a new plan, even if the AI could take it for a change of the present one. */
  isNew: boolean
}

export const newPlanRequest = (): PlanRequest => ({
  ...emptyBox(),
  workouts: null,
  focus: '',
  isNew: false,
})

/** Runs a build of a plan that is new in any case. */
export async function asNewPlan<Result>(request: PlanRequest, run: () => Result): Promise<Awaited<Result>> {
  request.isNew = true
  try {
    return await run()
  } finally {
    request.isNew = false
  }
}

export const planBuild = (email: string): Build => ({
  email,
  kind: 'plan',
  cost: { amount: PLAN_COST, label: 'תוכנית אימון', kind: 'plan', name: 'התוכנית' },
})

/** Everything the build needs, captured at the press: by the time it ends, the page may show another trainee. */
interface PlanOrder<Delivered> {
  request: PlanRequest
  build: Build
  trainee: PlannedFor
  /** Whether the trainee has a plan that the request may mean to change. */
  hasPlan: boolean
  /** The coach's default week, which the AI follows. Empty if there is none. */
  template: string
  /** Whether the plan follows the rules for powerlifting. */
  isForPowerlifting: boolean
  /** Progress text shown while the AI works. */
  working: string
  /** Loads all exercises. Without them nothing is charged: the AI would invent names. */
  library(): Promise<Answer<readonly LibraryExercise[]>>
  /**
   * Adds the new days to the trainee's plan. If it throws, they are lost and the credits are refunded. Store `charge`
   * together with the days. `isCut`: the plan's end is missing.
   */
  deliver(days: Day[], charge?: Charge, isCut?: boolean): Promise<Delivered>
}

/** Charges for a plan, builds it and delivers it. Returns null if the build didn't start, as `runBuild` does. */
export function orderPlan<Delivered>(
  order: PlanOrder<Delivered>,
): Promise<Built<{ plan: BuiltPlan; delivered: Delivered }> | null> {
  const { request, build, trainee, template, isForPowerlifting, working, library, deliver } = order
  const { text, files, workouts, focus, isNew } = request
  const pickerLine = planPickerLine(workouts, focus, trainee)
  const question = {
    about: build.email,
    request: text.trim(),
    files,
    pickerLine,
    template,
    isForPowerlifting,
    health: injuryLines(trainee.injuries),
    hasPlan: order.hasPlan && !isNew,
  }
  const exercises = library()
  return buildFrom(request, { ...build, needs: exercises }, async (say, charge) => {
    say(working)
    const { buildPlan } = await import('./answer.ts').catch(() => {
      throw new Error('קובץ בניית התוכנית לא נטען — רענן את הדף')
    })
    const plan = await buildPlan(question, (await exercises).data!)
    return { plan, delivered: await deliver(plan.days, charge, plan.isCut) }
  })
}

interface AskedPlan
  extends Pick<
    PlanOrder<void>,
    'request' | 'build' | 'trainee' | 'hasPlan' | 'template' | 'library' | 'deliver'
  > {
  goal: string | null
  /** Shows the result to the user, whatever screen is open by then. */
  tell(text: string, kind: StatusMessage['kind']): void
}

/** Returns true if the new plan was delivered. Otherwise the user has been told why. */
export async function generatePlanWithAI({ goal, tell, ...order }: AskedPlan): Promise<boolean> {
  const request = order.request.text.trim()
  if (!request) {
    tell('יש לתאר את התוכנית קודם', 'err')
    return false
  }
  const built = await orderPlan({
    ...order,
    isForPowerlifting: isPowerlifting(goal, request),
    working: `Claude חושב... (${PLAN_COST} טוקנים)`,
  })
  if (!built) return false
  if (built.error !== null) {
    tell(built.error, 'err')
    return false
  }
  const [text, kind] = messageOf(built.result.plan)
  if (kind === 'warn') order.request.warning = text
  tell(text, kind)
  return true
}

const CUT_PLAN = 'סוף התוכנית חסר, כי התשובה של ה-AI נקטעה. השלם ידנית או בנה שוב.'

/** Returns what is missing in the plan and why, a line each. */
export const missingIn = ({
  removed,
  unread,
  isCut,
}: Pick<BuiltPlan, 'removed' | 'unread' | 'isCut'>): string[] => [
  ...(removed.length
    ? [`${counted(removed.length, 'תרגיל אחד הוסר', 'תרגילים הוסרו')}, כי הבקשה אוסרת: ${someOf(removed)}`]
    : []),
  ...(unread.length
    ? [
        `הסטים של ${counted(unread.length, 'תרגיל אחד', 'תרגילים')} לא הובנו ונרשמו כרגיל: ${someOf(unread)}. בדוק אותם`,
      ]
    : []),
  ...(isCut ? [CUT_PLAN] : []),
]

/** Number of exercises that a message names. */
const NAMED = 3

const someOf = (names: readonly string[]): string =>
  names.slice(0, NAMED).join(', ') + (names.length > NAMED ? ` ועוד ${names.length - NAMED}` : '')

function messageOf(plan: BuiltPlan): [text: string, kind: StatusMessage['kind']] {
  const { days, unknown, understood } = plan
  const missing = missingIn(plan)
  const built = counted(days.length, 'יום אימון אחד נבנה', 'ימי אימון נבנו')
  const some = `${counted(unknown.length, 'תרגיל אחד לא זוהה', 'תרגיל/ים לא זוהו')} במאגר (${someOf(unknown)})`
  const outcome = unknown.length
    ? `⚠ ${counted(days.length, 'יום אחד נבנה', 'ימים נבנו')} — ${some}. בדוק ידנית 🎬`
    : missing.length
      ? `⚠ ${built}`
      : `✓ ${built} — כל התרגילים זוהו ✓`
  return [[understood, outcome, ...missing].join('\n'), unknown.length || missing.length ? 'warn' : 'ok']
}
