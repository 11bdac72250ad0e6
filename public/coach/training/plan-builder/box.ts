/** Under the training plan: a request to the AI for a whole one, in words or from photos of the body. */
import { html, type TemplateResult } from 'lit-html'
import { FOCUS_HE, recommendedWorkouts, WORKOUTS_A_WEEK } from '../../../../domain/training/plan-request.ts'
import { isBuilding } from '../../../shared/ai/builds.ts'
import { requestBox } from '../../../shared/ai/request-box.ts'
import { press } from '../../../ui/button.ts'
import { selectField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { PDF_OR_IMAGES } from '../../ai-files.ts'
import type { Card } from '../../card.ts'
import { openPhotoPlanModal } from '../photo-plan/window.ts'
import { generatePlanWithAI, planBuild, planRequestOf } from './build.ts'
import { templateBox } from './template.ts'

const PLACEHOLDER =
  'ימים, מטרה, ציוד, רמה ודגש שרירי. למשל: "4 ימים מסה, חדר כושר מלא, מתקדם, דגש על חזה עליון"'

/**
 * Pairs of key and label, as the select field takes them. The added key comes after those of
 * `FOCUS_HE`, and the empty choice is put before them all when the field is drawn.
 */
const focuses = Object.entries({ ...FOCUS_HE, arms_chest: 'ידיים + חזה' })

export function planBuilder(card: Card): TemplateResult {
  // The fields below write straight into this record, and `generatePlanWithAI` fetches the same
  // one by the card. That is why `run` passes on nothing but the card.
  const box = planRequestOf(card)
  const build = planBuild(card)
  // Only marks a choice in the list. The record starts with the same number, so the marked choice
  // is also the selected one until the coach picks another.
  const recommended = recommendedWorkouts(card.trainee.gender)
  // The summary shows the price while nothing is being built, so it is visible before the fold is
  // opened. `cost!` relies on `planBuild`, which sets a cost in every build it returns; a build
  // without one would fail here.
  return html`
    ${templateBox(card)}
    ${fold({
      id: 'plan-ai',
      level: 3,
      icon: '✨',
      title: 'בנה תוכנית עם AI',
      summary: isBuilding(build) ? '⏳ בונה...' : `${build.cost!.amount} טוקנים`,
      body: () => html`
        <div class="stack">
          <div class="grid" style="--min: 176px">
            ${selectField({
              label: 'דגש',
              value: box.focus,
              choices: [['', 'ללא דגש'], ...focuses],
              change: (focus) => {
                box.focus = focus
              },
            })}
            ${selectField({
              label: 'אימונים בשבוע',
              value: box.workouts,
              choices: WORKOUTS_A_WEEK.map((count): [number, string] => [
                count,
                `${count} אימונים${count === recommended ? ' — מומלץ' : ''}`,
              ]),
              change: (count) => {
                box.workouts = count
              },
            })}
          </div>
          ${requestBox(box, {
            placeholder: PLACEHOLDER,
            attach: { label: '📎 צרף תוכנית / תמונות (עד 5)', wanted: PDF_OR_IMAGES },
            button: '✨ צור תוכנית',
            build,
            run: () => generatePlanWithAI(card),
          })}
          ${fromPhotos(card)}
        </div>`,
    })}`
}

/**
 * A separate way to a plan, placed under the request box. The window gets only the card, so the
 * text, files, focus and number of workouts chosen above are not handed to it.
 */
const fromPhotos = (card: Card) => html`
  <hr>
  <div class="row wrap">
    <button type="button" class="button" @click=${press(() => openPhotoPlanModal(card))}>🖼️ בנה תוכנית לפי תמונות גוף</button>
    <span class="quiet">500 טוקנים (5 ראשונות) · אח״כ 750</span>
  </div>`
