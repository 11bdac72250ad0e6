/** Handles typing in an exercise's name field, and suggests names from the library. */
import { html } from 'lit-html'
import { renamedExercise } from '../../../domain/training/exercise-media.ts'
import { muscleLabel, splitAtMatch, suggestedExercises } from '../../../domain/training/exercise-search.ts'
import type { Exercise } from '../../../domain/training/plan.ts'
import { suggest } from '../../ui/suggest.ts'
import { withLibrary } from '../libraries/late.ts'
import { changeExercise, type EditedPlan, type How } from './plan.ts'

export const suggestExercises = (plan: EditedPlan, exercise: Exercise) => (event: Event) => {
  const field = event.currentTarget as HTMLInputElement
  rename(plan, exercise, field.value, 'typed')
  withLibrary(plan.page.library, (isLate) => {
    if (isLate) removeOldVideo(plan, exercise)
    const typed = field.value
    suggest(
      field,
      suggestedExercises(typed, (plan.page.names ?? plan.page.library.now)()).map((found) => ({
        text: highlighted(found.name, typed),
        note: muscleLabel(found),
        pick: () => rename(plan, exercise, found.name, 'pressed'),
      })),
    )
  })
}

/**
 * Renames an exercise, and removes a video that was matched by the old name. `exercise` is the record as it was last
 * rendered, not its latest version: a half-typed name can match another exercise, and the video chosen for this one
 * would be removed.
 */
function rename(plan: EditedPlan, exercise: Exercise, to: string, how: How): void {
  const { name, demo_ex_id, video_url, cues } = renamedExercise(exercise, to, plan.page.library.now())
  changeExercise(plan, exercise, (now) => ({ ...now, name, demo_ex_id, video_url, cues }), how)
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
