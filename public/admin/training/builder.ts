/**
 * The AI builds a training plan from the owner's request, without credits. It isn't saved before its button is pressed.
 */
import { html, type TemplateResult } from 'lit-html'
import { counted } from '../../../domain/numbers.ts'
import { injuryLines } from '../../../domain/training/injuries.ts'
import type { Day } from '../../../domain/training/plan.ts'
import { planPickerLine } from '../../../domain/training/plan-request.ts'
import type { Build } from '../../shared/ai/builds.ts'
import { buildFrom, isUnsent, showMessageIn } from '../../shared/ai/request-box.ts'
import { planBuilder } from '../../shared/plan-builder/box.ts'
import { missingIn, newPlanRequest } from '../../shared/plan-builder/build.ts'
import { defaultTemplate, isTemplateUnsaved, templateBox } from '../../shared/plan-builder/template.ts'
import { changePlan } from '../../shared/training-editor/plan.ts'
import { recordOf } from '../../ui/sections.ts'
import { watchUnsaved } from '../../ui/unsaved.ts'
import { ONE_FILE } from '../ai-file.ts'
import { exerciseRows } from '../libraries/lists.ts'
import { wholePage } from '../people.ts'
import { deliveries } from '../trainees/built.ts'
import { type Card, openCard, traineeRow } from '../trainees/opening.ts'
import { exerciseNames } from './library.ts'
import { planOf } from './plan.ts'

/**
 * One request for each card, shared by the box, the delivery of plans and the check for unsent
 * text.
 */
const requestOf = recordOf((_card: Card) => newPlanRequest())

/** Puts finished plans into the editor, also when the owner has left the card in the meantime. */
export const builtPlans = deliveries<Day[]>({
  // A plan is put in only after the stored one has been read. It replaces all active days and
  // leaves the plan's other fields as they are.
  isReady: (card) => planOf(card).isRead,
  put: (card, days) => changePlan(planOf(card), (now) => ({ ...now, active: days })),
  boxOf: requestOf,
})

watchUnsaved({
  isUnsaved() {
    const card = openCard()
    return !!card && (isUnsent(requestOf(card)) || isTemplateUnsaved(card))
  },
})

const PLACEHOLDER = `תאר את התוכנית: ימי אימון, מטרה, ציוד, רמה, מוקד שרירים...
למשל: 4 ימים מסה, חדר כושר מלא, מתקדם, דגש על חזה עליון`

/**
 * Names the trainee and the kind rather than the card object, so a card opened again describes the
 * same build.
 */
const buildOf = ({ email }: Card): Build => ({ email, kind: 'plan' })

export const planBuilders = (card: Card): TemplateResult => html`
  ${templateBox(card)}
  ${planBuilder({
    request: requestOf(card),
    build: buildOf(card),
    trainee: traineeRow.of(card) ?? undefined,
    placeholder: PLACEHOLDER,
    attach: { label: '📎 צרף תוכנית / תמונה', wanted: ONE_FILE },
    run: () => generatePlanWithAI(card),
  })}`

/**
 * Takes the request and the trainee's data before the first wait, so that typing during the build
 * doesn't alter the question.
 */
async function generatePlanWithAI(card: Card): Promise<void> {
  const box = requestOf(card)
  const { text, files, workouts, focus, isNew } = box
  const request = text.trim()
  if (!request) return showMessageIn(box, 'יש לתאר את התוכנית קודם', 'err')
  const question = {
    about: card.email,
    request,
    files,
    pickerLine: planPickerLine(workouts, focus, traineeRow.of(card) ?? undefined),
    template: defaultTemplate(),
    isForPowerlifting: false,
    health: injuryLines(traineeRow.of(card)?.injuries),
    hasPlan: planOf(card).now.active.length > 0 && !isNew,
  }
  // Errors thrown inside are meant for the owner to read: they come back as the error of the build
  // and are shown below.
  const built = await buildFrom(box, buildOf(card), async (say) => {
    say('Claude חושב...')
    // The failure of the import is replaced by a text that asks for a reload of the page.
    const { buildPlan } = await import('./answer.ts').catch(() => {
      throw new Error('קובץ בניית התוכנית לא נטען — רענן את הדף')
    })
    // exerciseNames is read right after this, so the library must have answered first. Building
    // stops if it couldn't load.
    const { error } = await exerciseRows.answer(wholePage)
    if (error) throw new Error(error.message)
    return buildPlan(question, exerciseNames())
  })
  // No result at all ends quietly, unlike an error, which is told on the card.
  if (!built) return
  if (built.error !== null) return builtPlans.tell(card, `שגיאה: ${built.error}`, 'err')
  const { days, understood, removed, unread } = built.result
  const done = `✓ ${counted(days.length, 'יום אימון אחד נבנה', 'ימי אימון נבנו')} — בדוק ושמור`
  // Hands over the days together with one message: what was understood, how many days were built,
  // and a line for each thing missing. A single day gets the singular wording, and three get the
  // plural with the number.
  builtPlans.bring(card, days, [understood, done, ...missingIn({ removed, unread, isCut: false })].join('\n'))
}
