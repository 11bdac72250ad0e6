/** Handles typing in an exercise's name field, and suggests names from the library. */
import { html } from 'lit-html'
import { renamedExercise } from '../../../domain/training/exercise-media.ts'
import { muscleLabel, splitAtMatch, suggestedExercises } from '../../../domain/training/exercise-search.ts'
import type { Exercise } from '../../../domain/training/plan.ts'
import { suggest } from '../../ui/suggest.ts'
import { withLibrary } from '../libraries/late.ts'
import { changeExercise, type EditedPlan } from './plan.ts'

/**
 * Each name field's exercise as it was when the user entered the field. Videos are matched by that name: a half-typed one
 * can match another exercise, and the video chosen for this one would be removed.
 */
const entered = new WeakMap<EventTarget, Exercise>()

export const enterName = (exercise: Exercise) => (event: Event) =>
  void entered.set(event.currentTarget!, exercise)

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
