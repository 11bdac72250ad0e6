/**
 * The training plan on the open card, as the coach edits it. Its days and exercises are replaced, never changed
 * in place.
 */
import type { OpenPlan } from '../../../../domain/training/archive.ts'
import { type Day, type Exercise, openDays, readPlan } from '../../../../domain/training/plan.ts'
import type { StoredPlan } from '../../../shared/plans/stored.ts'
import { changed } from '../../../ui/draw.ts'
import { type Change, indexOf, keyOf, replaced } from '../../../ui/records.ts'
import type { Card } from '../../card.ts'

const noPlan: OpenPlan = { active: [], archive: [] }

export const training = {
  /** Whose plan it is. Null while it is not read, also when reading failed: then there is nothing to save. */
  card: null as Card | null,
  document: null as StoredPlan<'training_plans'> | null,
  plan: noPlan,
  /** The plan as it was last read or saved. */
  stored: noPlan,
  /** The exercise whose fields stand open, or the day whose own ones do: one at a time, by its key. */
  open: 0,
}

export const hasUnsavedTraining = (): boolean => training.plan !== training.stored

export const forgetPlan = (): void =>
  void Object.assign(training, { card: null, document: null, plan: noPlan, stored: noPlan, open: 0 })

/** Takes over a plan as it is stored: nothing, where he has none. */
export function takePlan(card: Card, document: StoredPlan<'training_plans'>, stored: unknown): void {
  const { active, archive } = readPlan(stored)
  const plan = { active: openDays(active), archive }
  Object.assign(training, { card, document, plan, stored: plan, open: 0 })
  changed()
}

/** `typed`: into a field, which shows it already. So a key press draws nothing, but the first: there is something to save. */
export type How = 'typed' | 'pressed'

export function changePlan(change: Change<OpenPlan>, how: How = 'pressed'): void {
  const next = change(training.plan)
  if (next === training.plan || !training.card) return
  const isNews = how === 'pressed' || !hasUnsavedTraining()
  training.plan = next
  if (isNews) changed()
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

export const isOpened = (record: Day | Exercise): boolean => training.open === keyOf(record)

/** Opens its fields, and closes those that were open; pressed again, closes them. */
export function toggleOpened(record: Day | Exercise): void {
  training.open = isOpened(record) ? 0 : keyOf(record)
  changed()
}

/** Where it stands on the page. */
export const idOf = (record: Day | Exercise): string => `plan-${keyOf(record)}`
