/** The AI builders for a trainee's training plan: from a written request, or from photos of the body. */
import { html, type TemplateResult } from 'lit-html'
import { PHOTO_PLAN } from '../../../../domain/credits.ts'
import { PDF_OR_IMAGES } from '../../../shared/ai/plan-files.ts'
import { isUnsent } from '../../../shared/ai/request-box.ts'
import { wholeLibrary } from '../../../shared/libraries/exercises.ts'
import { planBuilder } from '../../../shared/plan-builder/box.ts'
import {
  generatePlanWithAI,
  newPlanRequest,
  type PlanRequest,
  planBuild,
} from '../../../shared/plan-builder/build.ts'
import { defaultTemplate, isTemplateUnsaved, templateBox } from '../../../shared/plan-builder/template.ts'
import { press } from '../../../ui/button.ts'
import { recordOf } from '../../../ui/sections.ts'
import { showBuildMessage } from '../../build-message.ts'
import { type Card, watchEditor } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { formOf } from '../../profile-form.ts'
import { me } from '../../state.ts'
import { payWhenStored } from '../../unsaved-charges.ts'
import { openPhotoPlanModal } from '../photo-plan/window.ts'
import { handOverDays, mayTakeDays, planOf } from './plan.ts'

/**
 * The card serves only to find the record; a new request starts the same for every trainee.
 */
export const planRequestOf = recordOf((_card: Card): PlanRequest => newPlanRequest())

// Registered once, when the module loads. A request that wasn't sent counts as unfinished work on
// the card, and so does an unsaved template, even if the plan itself is unchanged.
watchEditor((card) => isUnsent(planRequestOf(card)) || isTemplateUnsaved(card))

/**
 * The shared builder knows nothing about cards. Everything that depends on this one is passed in:
 * its request, its build, the trainee and the function that runs it.
 */
export const planBuilders = (card: Card): TemplateResult => html`
  ${templateBox(card)}
  ${planBuilder({
    request: planRequestOf(card),
    build: planBuild(card.email),
    trainee: card.trainee,
    attach: { label: '📎 צרף תוכנית / תמונות (עד 5)', wanted: PDF_OR_IMAGES },
    run: () => buildPlanFor(card),
    more: fromPhotos(card),
  })}`

/**
 * The amounts come from `PHOTO_PLAN`, so this line follows a change of price without being edited.
 */
const fromPhotos = (card: Card) => html`
  <hr>
  <div class="row wrap">
    <button type="button" class="button" @click=${press(() => openPhotoPlanModal(card))}>🖼️ בנה תוכנית לפי תמונות גוף</button>
    <span class="quiet">${PHOTO_PLAN.first} טוקנים (${PHOTO_PLAN.firstOnes} ראשונות) · אח״כ ${PHOTO_PLAN.later}</span>
  </div>`

/** Returns true if there is a new plan in the editor. Otherwise the coach has been told why not. */
export async function buildPlanFor(card: Card): Promise<boolean> {
  // Comes before the AI is asked: without edit rights or a loaded plan, the finished days would
  // have nowhere to go.
  if (!requireEdit() || !mayTakeDays(card)) return false
  return generatePlanWithAI({
    request: planRequestOf(card),
    build: planBuild(card.email),
    trainee: card.trainee,
    hasPlan: planOf(card).now.active.length > 0,
    goal: formOf(card).typed.goal,
    template: defaultTemplate(),
    // A function, so the library is asked for when the builder calls it and not at the press of
    // the button.
    library: () => wholeLibrary(me),
    // The days go in first and the charge is noted after, so a plan that reached no card leaves no
    // charge waiting for a save. The charge goes to `open`, not to `card`: if the card was closed
    // and reopened during the build, these are different openings.
    async deliver(days, charge) {
      const open = await handOverDays(card, days)
      if (!open) throw new Error('התוכנית נבנתה אחרי שיצאת מהכרטיס, ולא נשמרה')
      payWhenStored(open, 'plan', charge)
    },
    tell: (text, kind) => showBuildMessage(card, planRequestOf, text, kind),
  })
}
