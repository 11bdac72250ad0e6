/** The form for having the AI build a whole new training plan. It is shown below the current plan. */
import { html, nothing, type TemplateResult } from 'lit-html'
import {
  FOCUS_HE,
  type PlannedFor,
  recommendedWorkouts,
  WORKOUTS_A_WEEK,
} from '../../../domain/training/plan-request.ts'
import { press } from '../../ui/button.ts'
import { bindChange, selectField } from '../../ui/field.ts'
import { fold } from '../../ui/fold.ts'
import { isBuilding, priceOf } from '../ai/builds.ts'
import { type BoxOnPage, requestBox } from '../ai/request-box.ts'
import { asNewPlan, type PlanRequest } from './build.ts'
import { ASKS_FOR_CHANGE } from './change.ts'

const PLACEHOLDER =
  'ימים, מטרה, ציוד, רמה ודגש שרירי. למשל: "4 ימים מסה, חדר כושר מלא, מתקדם, דגש על חזה עליון"'

const FOCUSES = Object.entries({ ...FOCUS_HE, arms_chest: 'ידיים + חזה' })

/** Select fields for the plan's emphasis and the number of workouts a week. */
export function planPickers(
  request: PlanRequest,
  trainee?: PlannedFor,
  focuses: readonly (readonly [key: string, name: string])[] = FOCUSES,
): TemplateResult {
  const recommended = recommendedWorkouts(trainee)
  return html`
    <div class="grid" style="--min: 11rem">
      ${selectField({ label: 'דגש', choices: [['', 'ללא דגש'], ...focuses], ...bindChange(request, 'focus') })}
      ${selectField({
        label: 'אימונים בשבוע',
        value: request.workouts ?? recommended,
        choices: WORKOUTS_A_WEEK.map((count): [number, string] => [
          count,
          `${count} אימונים${count === recommended ? ' — מומלץ' : ''}`,
        ]),
        change: (count) => {
          request.workouts = count
        },
      })}
    </div>`
}

type PlanBuilder = BoxOnPage & {
  request: PlanRequest
  trainee?: PlannedFor
  /** This page's other ways to create a plan, shown below the form. */
  more?: unknown
}

export const planBuilder = ({ request, trainee, more, ...shown }: PlanBuilder): TemplateResult =>
  fold({
    id: 'plan-ai',
    level: 3,
    icon: '✨',
    title: 'בנה תוכנית עם AI',
    summary: isBuilding(shown.build) ? '⏳ בונה...' : priceOf(shown.build),
    body: () => html`
      <div class="stack">
        ${planPickers(request, trainee)}
        <p class="quiet">כאן נבנית תוכנית חדשה שלמה. תרגיל בודד משנים בעורך התוכנית.</p>
        ${requestBox(request, { placeholder: PLACEHOLDER, button: '✨ צור תוכנית', ...shown })}
        ${request.refused === ASKS_FOR_CHANGE && !isBuilding(shown.build) ? buildAnyway(request, shown) : nothing}
        ${more}
      </div>`,
  })

/** For a request that the AI has taken for a change of the present plan. */
const buildAnyway = (
  request: PlanRequest,
  { run, build }: Pick<BoxOnPage, 'run' | 'build'>,
): TemplateResult => html`
  <div class="row">
    <button type="button" class="button" @click=${press(() => asNewPlan(request, run))}>בנה בכל זאת תוכנית חדשה</button>
    <span class="quiet">${priceOf(build)}</span>
  </div>`
