/** Adds, removes and changes the days of a plan, and adds, moves and removes their exercises. */
import { type Day, type Exercise, newDay, newExercise } from '../../../domain/training/plan.ts'
import {
  mayLink,
  withExerciseBack,
  withMoved,
  withNewExercise,
  withoutExercise,
} from '../../../domain/training/supersets.ts'
import { estimatedMinutes } from '../../../domain/training/times.ts'
import { changed } from '../../ui/draw.ts'
import { elementOf, indexOf, keyOf } from '../../ui/records.ts'
import { toast } from '../../ui/toast.ts'
import { fillInAtOnce, showOpened } from '../../ui/under-thumb.ts'
import { changeDay, changeExercise, changeExercises, changePlan, type EditedPlan, latest } from './plan.ts'

/**
 * Indexes of collapsed days, shared by all trainees' cards: a coach who works on the third day of every plan finds the
 * other days collapsed on each card.
 */
export const collapsedDays = new Set<number>()

export function toggleDayCollapse(index: number): void {
  if (!collapsedDays.delete(index)) collapsedDays.add(index)
  changed()
}

/**
 * Adds days to the end of the plan and scrolls to them. They start expanded, even if the coach has collapsed the same
 * indexes on another trainee's card.
 */
export function appendDays(plan: EditedPlan, days: readonly Day[]): void {
  const { length } = plan.now.active
  days.forEach((_, i) => {
    collapsedDays.delete(length + i)
  })
  changePlan(plan, (now) => ({ ...now, active: [...now.active, ...days] }))
  if (days[0]) void showOpened(() => elementOf(days[0]!))
}

export function addDay(plan: EditedPlan): void {
  const day = newDay()
  plan.open = keyOf(day)
  appendDays(plan, [day])
  fillInAtOnce(() => elementOf(day))
}

/** Removes a day without asking first: the notice that follows offers to undo it. */
export function removeDay(plan: EditedPlan, day: Day): void {
  const { active } = plan.now
  const index = indexOf(active, day)
  const removed = active[index]
  if (!removed) return
  shiftCollapsed(index, -1)
  changePlan(plan, (now) => ({ ...now, active: now.active.toSpliced(index, 1) }))
  offerUndo(plan, removed.day.trim() || 'היום', () => {
    shiftCollapsed(index, 1)
    changePlan(plan, (now) => ({ ...now, active: now.active.toSpliced(index, 0, removed) }))
  })
}

/** Keeps later days collapsed or expanded when a day before them is removed or restored. */
function shiftCollapsed(index: number, by: 1 | -1): void {
  const closed = [...collapsedDays]
  collapsedDays.clear()
  for (const other of closed) {
    if (other < index) collapsedDays.add(other)
    else if (by === 1 || other > index) collapsedDays.add(other + by)
  }
}

/** Renders on every key press, because the day's header shows the name too. */
export const nameDay = (plan: EditedPlan, day: Day, title: string): void =>
  changeDay(plan, day, (now) => ({ ...now, day: title }))

export const toggleMuscle = (plan: EditedPlan, day: Day, muscle: string): void =>
  changeDay(plan, day, (now) => ({
    ...now,
    muscles: now.muscles.includes(muscle)
      ? now.muscles.filter((other) => other !== muscle)
      : [...now.muscles, muscle],
  }))

export const setDayMinutes = (plan: EditedPlan, day: Day, typed: number | null): void =>
  changeDay(
    plan,
    day,
    ({ est_min: _, ...now }) => {
      const minutes = estimatedMinutes(typed)
      return minutes ? { ...now, est_min: minutes } : now
    },
    'typed',
  )

export function addExercise(plan: EditedPlan, day: Day): void {
  const exercise = plan.page.newExercise?.() ?? newExercise()
  plan.open = keyOf(exercise)
  changeExercises(plan, day, (exercises) => withNewExercise(exercises, exercise))
  fillInAtOnce(() => elementOf(exercise))
}

export const moveExercise = (plan: EditedPlan, day: Day, exercise: Exercise, by: -1 | 1): void =>
  changeExercises(plan, day, (exercises) => withMoved(exercises, indexOf(exercises, exercise), by))

export function toggleLinkNext(plan: EditedPlan, day: Day, exercise: Exercise): void {
  const { exercises } = latest(plan, day)
  if (exercise.linked_next || mayLink(exercises, indexOf(exercises, exercise)))
    changeExercise(plan, exercise, (now) => ({ ...now, linked_next: !now.linked_next }))
  else toast('מקסימום 3 תרגילים בקבוצת סופר-סט/טריפל-סט', 'err')
}

export function removeExercise(plan: EditedPlan, day: Day, exercise: Exercise): void {
  const before = latest(plan, day).exercises
  const index = indexOf(before, exercise)
  const removed = before[index]
  if (!removed) return
  changeExercises(plan, day, (exercises) => withoutExercise(exercises, index))
  offerUndo(plan, removed.name.trim() || 'התרגיל', () =>
    changeExercises(plan, day, (exercises) => withExerciseBack(exercises, before, index)),
  )
}

const offerUndo = ({ page }: EditedPlan, what: string, undo: () => void): void =>
  toast(`${what}: הוסר`, 'info', { action: { label: 'בטל', run: undo, stillApplies: page.isOpen } })
