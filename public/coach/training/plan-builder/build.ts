/** A training plan built by the AI: from the press of the button to the editor of the trainee it was asked for. */
import type { AnsweredPlan } from '../../../../domain/training/plan-answer.ts'
import {
  hasCustomStructure,
  isPowerlifting,
  planPickerLine,
  recommendedWorkouts,
} from '../../../../domain/training/plan-request.ts'
import { type Build, runBuild } from '../../../shared/ai/builds.ts'
import { type AiRequestBox, emptyBox, type Told, tellIn } from '../../../shared/ai/request-box.ts'
import { recordOf } from '../../../ui/sections.ts'
import { tellAbout } from '../../ai-told.ts'
import type { Card } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { ensureLibs } from '../../libraries.ts'
import { formOf } from '../../trainee/profile/form.ts'
import { exerciseLibrary } from '../exercises/library.ts'
import { handOverDays, mayTakeDays } from '../plan/plan.ts'
import type { AskedPlan } from './answer.ts'
import { defaultTemplate } from './template.ts'

interface PlanRequestBox extends AiRequestBox {
  workouts: number
  /** A key of `FOCUS_HE`; empty: none. */
  focus: string
}

/**
 * Starts with the number of workouts recommended for the trainee's gender and no focus, so the
 * coach can send a request after filling in the text alone.
 */
export const planRequestOf = recordOf(
  ({ trainee }: Card): PlanRequestBox => ({
    ...emptyBox(),
    workouts: recommendedWorkouts(trainee.gender),
    focus: '',
  }),
)

/**
 * Stands both in the cost of the build and in the waiting message, which therefore name the same
 * amount.
 */
const COST = 100

export const planBuild = ({ email }: Card): Build => ({
  email,
  kind: 'plan',
  cost: { amount: COST, label: 'תוכנית אימון', kind: 'plan', name: 'התוכנית' },
})

/** True: there is a new plan in the editor. If not, he knows why. */
export async function generatePlanWithAI(card: Card): Promise<boolean> {
  // Checked before the build starts, so that nothing is requested for a plan the editor couldn't
  // take.
  if (!requireEdit() || !mayTakeDays(card)) return false
  const box = planRequestOf(card)
  if (!box.text.trim()) {
    tellIn(box, 'יש לתאר את התוכנית קודם', 'err')
    return false
  }
  // Collected before the first wait. What the coach types or selects during the build doesn't
  // change the request that is under way.
  const asked = askedOn(card)
  const built = await runBuild(planBuild(card), async (say) => {
    say(`Claude חושב... (${COST} טוקנים)`)
    // The module is loaded only when a plan is asked for. If loading fails, the technical error is
    // replaced by a message that tells the coach to refresh the page.
    const { buildPlan } = await import('./answer.ts').catch(() => {
      throw new Error('קובץ בניית התוכנית לא נטען — רענן את הדף')
    })
    // Has to finish before the next line, where `exerciseLibrary()` is read without waiting.
    await ensureLibs()
    const plan = await buildPlan(asked, exerciseLibrary())
    // Thrown inside the build, so a plan that reached no card ends as an error and not with the
    // message of success.
    if (!(await handOverDays(card, plan.days))) throw new Error('התוכנית נבנתה אחרי שיצאת מהכרטיס, ולא נשמרה')
    return plan
  })
  if (!built) return false
  if (built.error !== null) tell(card, built.error, 'err')
  else tellDone(card, built.result)
  return built.error === null
}

/** As the card says it now, typed or saved: a moment later another one may be open. */
function askedOn(card: Card): AskedPlan {
  // A request that describes its own structure goes without the default template. For powerlifting
  // both the typed goal and the words of the request count.
  const { text, files, workouts, focus } = planRequestOf(card)
  const request = text.trim()
  return {
    request,
    files,
    pickerLine: planPickerLine(workouts, focus),
    template: hasCustomStructure(request) ? '' : defaultTemplate(),
    isPL: isPowerlifting(formOf(card).typed.goal, request),
  }
}

/**
 * How many unknown exercises are named in the message. With 5 unknown, three names are followed by
 * "ועוד 2"; with exactly 3, nothing follows.
 */
const NAMED = 3

function tellDone(card: Card, { days, unknown }: AnsweredPlan): void {
  const more = unknown.length > NAMED ? ` ועוד ${unknown.length - NAMED}` : ''
  const some = unknown.slice(0, NAMED).join(', ') + more
  if (unknown.length) {
    const missing = `${unknown.length} תרגיל/ים לא זוהו במאגר (${some})`
    tell(card, `⚠ ${days.length} ימים נבנו — ${missing}. בדוק ידנית 🎬`, 'warn')
  } else {
    tell(card, `✓ ${days.length} ימי אימון נבנו — כל התרגילים זוהו ✓`, 'ok')
  }
}

/**
 * The message is told by card and record, because it may come long after the button was pressed.
 */
const tell = (card: Card, text: string, kind: Told['kind']): void =>
  tellAbout(card, planRequestOf, text, kind)
