/** Handles typing in an exercise's name field, and suggests names from the library. */
import { html } from 'lit-html'
import { hasWeights, withoutWeights } from '../../../domain/training/copies.ts'
import { renamedExercise } from '../../../domain/training/exercise-media.ts'
import { muscleLabel, splitAtMatch, suggestedExercises } from '../../../domain/training/exercise-search.ts'
import { isSameSpelling } from '../../../domain/training/exercise-spelling.ts'
import type { Exercise } from '../../../domain/training/plan.ts'
import { keyOf } from '../../ui/records.ts'
import { suggest } from '../../ui/suggest.ts'
import { toast } from '../../ui/toast.ts'
import { withLibrary } from '../libraries/late.ts'
import { changeExercise, type EditedPlan, latestExercise } from './plan.ts'

/**
 * Each name field's exercise as it was when the user entered the field. Videos are matched by that name: a half-typed one
 * can match another exercise, and the video chosen for this one would be removed.
 */
const entered = new WeakMap<EventTarget, Exercise>()

export const enterName = (exercise: Exercise) => (event: Event) =>
  void entered.set(event.currentTarget!, exercise)

/**
 * Names that were deleted from their field, by the exercise's key. The weights were meant for them, whatever is typed
 * there later.
 */
const deleted = new Map<number, string>()

/** Removes the weights when another exercise was typed over one. A corrected spelling keeps them. */
export const leaveName = (plan: EditedPlan) => (event: Event) => {
  const before = entered.get(event.currentTarget!)
  if (!before) return
  const now = latestExercise(plan, before)
  const key = keyOf(before)
  const meant = deleted.get(key) ?? before.name
  deleted.delete(key)
  if (!meant.trim()) return
  if (!now.name.trim()) deleted.set(key, meant)
  else if (hasWeights(now) && !isSameSpelling(meant, now.name)) dropWeights(plan, now, meant)
}

function dropWeights(plan: EditedPlan, exercise: Exercise, meant: string): void {
  changeExercise(plan, exercise, withoutWeights)
  const giveBack = () =>
    changeExercise(plan, exercise, (now) => ({
      ...now,
      sets: now.sets.map((set, i) => ({
        ...set,
        recommended_kg: set.recommended_kg || exercise.sets[i]?.recommended_kg || 0,
      })),
    }))
  toast(`המשקלים של ${meant.trim()} הוסרו`, 'info', {
    action: { label: 'החזר', run: giveBack, stillApplies: plan.page.isOpen },
  })
}

export const suggestExercises = (plan: EditedPlan, shown: Exercise) => (event: Event) => {
  const field = event.currentTarget as HTMLInputElement
  const exercise = entered.get(field) ?? shown
  rename(plan, exercise, field.value)
  withLibrary(plan.page.library, (isLate) => {
    if (isLate) removeOldVideo(plan, exercise)
    const typed = field.value
    suggest(
      field,
      suggestedExercises(typed, (plan.page.names ?? plan.page.library.now)()).map((found) => ({
        text: highlighted(found.name, typed),
        note: muscleLabel(found),
        pick: () => rename(plan, exercise, found.name),
      })),
    )
  })
}

/** Renames an exercise, and removes a video that was matched by the old name. `exercise` has that name. */
function rename(plan: EditedPlan, exercise: Exercise, to: string): void {
  const { name, demo_ex_id, video_url, cues } = renamedExercise(exercise, to, plan.page.library.now())
  changeExercise(plan, exercise, (now) => ({ ...now, name, demo_ex_id, video_url, cues }))
}

/** For an exercise that was renamed before the library had loaded: only now its video can be matched by the old name. */
function removeOldVideo(plan: EditedPlan, exercise: Exercise): void {
  const { demo_ex_id, video_url, cues } = renamedExercise(exercise, '', plan.page.library.now())
  if (demo_ex_id !== exercise.demo_ex_id)
    changeExercise(plan, exercise, (now) =>
      now.demo_ex_id === exercise.demo_ex_id ? { ...now, demo_ex_id, video_url, cues } : now,
    )
}

function highlighted(name: string, typed: string) {
  const [before, match, after] = splitAtMatch(name, typed)
  return html`${before}<mark>${match}</mark>${after}`
}
