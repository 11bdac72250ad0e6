/** A trainee's training plan on the console: the coaches' editor, with some more fields for each exercise. */
import { html } from 'lit-html'
import { nameOf } from '../../../domain/address.ts'
import { settings } from '../../settings.ts'
import { storedPlan, tellSaved } from '../../shared/plans/stored.ts'
import { copyTool } from '../../shared/training-editor/clipboards.ts'
import { changeExercise, type EditedPlan, newPlan, type PlanPage } from '../../shared/training-editor/plan.ts'
import { watchPlan } from '../../shared/training-editor/saving.ts'
import { switchField, textField } from '../../ui/field.ts'
import { recordOf } from '../../ui/sections.ts'
import { workouts } from '../trainees/log.ts'
import { type Card, openCard, traineeRow } from '../trainees/opening.ts'
import {
  exerciseLibrary,
  exerciseNames,
  exercisesLoaded,
  libraryFailed,
  loadExerciseLibrary,
} from './library.ts'
import {
  type ConsoleExercise,
  newConsoleExercise,
  pasteDays,
  toEditorDays,
  toStoredDays,
} from './stored-days.ts'
import './plan.css'

/**
 * The section's view and loading, and the watcher at the end of this module, get a card's plan
 * here instead of calling `pageOf` themselves.
 */
export const planOf = recordOf((card: Card): EditedPlan => newPlan(pageOf(card)))

function pageOf(card: Card): PlanPage {
  const { email } = card
  // The name is worked out once, when the page is built. If the trainee's row isn't there by then,
  // `nameOf` gets an empty name and the email, and a row that arrives later doesn't change this
  // document's name.
  const document = storedPlan('training_plans', {
    email,
    name: nameOf(traineeRow.of(card) ?? { name: '', email }),
  })
  return {
    document,
    trainee: { email, workouts: () => workouts.answer(card) },
    isOpen: card.isOpen,
    // On the console no plan is read-only, so both checks pass for every card.
    mayEdit: () => true,
    requireEdit: () => true,
    library: {
      // An empty list can mean that the library hasn't loaded. `isWhole` tells the difference: it
      // is false only while `exerciseLibrary` returns null, and an empty array counts as loaded.
      now: () => exerciseLibrary(card) ?? [],
      // Waits for the exercises with videos and the coach's own videos, but not for the plain
      // names, which `load` fetches too.
      loaded: () => exercisesLoaded(card),
      hasFailed: () => libraryFailed(card),
      isWhole: () => !!exerciseLibrary(card),
      load: () => loadExerciseLibrary(card),
    },
    names: exerciseNames,
    openDays: toEditorDays,
    newExercise: newConsoleExercise,
    pasteDays,
    fields,
    // Holds both the trainee and the admin, so drafts for two trainees, or by two admins, don't
    // share a name.
    draftName: () => `zv_plan_draft_${email}_${settings.adminEmail}`,
    tools: (plan) => (plan.now.active.length ? [copyTool(plan)] : []),
    // Only the active days go through `toStoredDays`, which puts an edited title back into the
    // stored columns. The archive is passed on as it is.
    async save({ active, archive }, silent) {
      const saved = await document.save({ plan: { active: toStoredDays(active), archive } })
      // The result is returned in both cases, because after a silent save it is all that tells the
      // caller how it went.
      if (!silent) tellSaved(saved, 'תוכנית נשמרה ✓')
      return saved
    },
  }
}

/**
 * The first item of each entry is a field of `ConsoleExercise`. `as const` keeps these names as
 * literal types, so `exercise[mark]` type-checks. A plan stored without the field shows the switch
 * as off.
 */
const marks = [
  ['rir_enabled', 'הפעל RIR', "תיעוד יעד' חזרות שנשארו ברזרבה (0-5) לכל סט"],
  [
    'progressive_overload',
    'הפעל Progressive Overload',
    'הצעה אוטומטית של משקלים וחזרות לאימון הבא לפי שיטת Double Progression: כשמגיעים בכל הסטים, מוסיפים משקל ומאפסים לתחתית הטווח.',
  ],
] as const

/** A typed link becomes the exercise's video, and replaces one chosen before. */
const fields = (plan: EditedPlan, exercise: ConsoleExercise) => html`
  <div class="video-and-marks">
    ${textField({
      label: 'קישור לסרטון',
      type: 'url',
      placeholder: 'קישור לסרטון',
      value: exercise.video_url,
      input: (video_url) =>
        changeExercise(plan, exercise, (now) => ({ ...now, video_url, demo_ex_id: null })),
    })}
    ${marks.map(([mark, label, hint]) =>
      switchField({
        label,
        hint,
        value: !!exercise[mark],
        change: (isOn) => changeExercise(plan, exercise, (now) => ({ ...now, [mark]: isOn })),
      }),
    )}
  </div>`

// Must stay below `fields`: `planOf` can build a page, which reads that constant and would throw
// before it is initialised.
watchPlan(() => {
  const card = openCard()
  return card && planOf(card)
})
