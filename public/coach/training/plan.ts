/**
 * The training plan on the open card, as the coach edits it. Its days and exercises are replaced, never changed
 * in place.
 */
import type { OpenPlan } from '../../../domain/training/archive.ts'
import type { Day, Exercise } from '../../../domain/training/plan.ts'
import { type Change, indexOf, keyOf, replaced } from '../../ui/records.ts'
import type { Card } from '../card/card.ts'

const noPlan: OpenPlan = { active: [], archive: [] }

export const training = {
  /** Whose plan it is. Null while it is not read, also when reading failed: then there is nothing to save. */
  card: null as Card | null,
  plan: noPlan,
  /** The plan as it was last read or saved. */
  stored: noPlan,
}

export const hasUnsavedTraining = (): boolean => training.plan !== training.stored

/** Takes over a plan that was read, or none. */
export function takePlan(card: Card | null, plan = noPlan): void {
  Object.assign(training, { card, plan, stored: plan })
}

/** `typed`: into a field, which shows it already; drawing it again could only disturb. */
export type How = 'typed' | 'pressed'

/** Draws what has changed. The editor, which is drawn from this record, gives its own. */
let redraw: (how: How) => void = () => {}
export const drawWith = (draw: typeof redraw): void => {
  redraw = draw
}
export const drawPlan = (): void => redraw('pressed')

export function changePlan(change: Change<OpenPlan>, how: How = 'pressed'): void {
  const changed = change(training.plan)
  if (changed === training.plan) return
  training.plan = changed
  redraw(how)
}

/** Changes a day, wherever it stands now. What has left the plan meanwhile is not changed. */
export const changeDay = (day: Day, change: Change<Day>, how?: How): void =>
  changePlan((plan) => {
    const active = replaced(plan.active, day, change)
    return active === plan.active ? plan : { ...plan, active }
  }, how)

/** Changes the exercises of a day. */
export const changeExercises = (day: Day, change: Change<Exercise[]>, how?: How): void =>
  changeDay(day, (now) => ({ ...now, exercises: change(now.exercises) }), how)

export function changeExercise(exercise: Exercise, change: Change<Exercise>, how?: How): void {
  const day = training.plan.active.find(({ exercises }) => indexOf(exercises, exercise) >= 0)
  if (day) changeExercises(day, (exercises) => replaced(exercises, exercise, change), how)
}

/** The day as it is now: what a row was drawn with may be older. */
export const latest = (day: Day): Day => training.plan.active[indexOf(training.plan.active, day)] ?? day

/** Where it stands on the page. */
export const idOf = (record: Day | Exercise): string => `plan-${keyOf(record)}`
