/** Adds the deputy's proposals, a workout and a menu, which wait for the senior coach's decision. */
import type { ISql as Sql } from 'postgres'
import type { Meal } from '../domain/nutrition/menu.ts'
import { readPlan } from '../domain/training/plan.ts'
import { repsSet } from '../domain/training/sets.ts'
import { roni, yael } from './coaches.ts'
import { addRows } from './rows.ts'
import { address, nameOf } from './trainees.ts'

/**
 * Reads the two stored plans, derives a changed copy of each and files the copies as pending rows,
 * leaving the plans themselves as they are. A trainee without a stored plan gets no proposal, and
 * if both lack one, addRows gets an empty list and runs no statement.
 */
export async function proposals(sql: Sql) {
  const [training] =
    await sql`select plan, updated_at from training_plans where client_email = ${address('zehava')}`
  const [menu] =
    await sql`select plan, updated_at from nutrition_plans where client_email = ${address('dana')}`
  // Keeps the updated_at of the plan that the change was derived from, so the row tells which
  // state of the plan the deputy saw.
  const proposed = (
    trainee: 'zehava' | 'dana',
    kind: string,
    seen: Date,
    payload: object,
    count: string,
  ) => ({
    senior_email: roni,
    deputy_email: yael,
    client_email: address(trainee),
    kind,
    payload,
    plan_seen: seen,
    summary: `${count} · ${nameOf(trainee)}`,
  })
  // A list of one or no plans stands in for a condition: map runs only when the row exists, which
  // is why the non-null assertions hold, and it names the changed plan for use in both payload and
  // count.
  await addRows(sql, 'pending_changes', [
    ...(training ? [changedTraining(training.plan)] : []).map((plan) =>
      proposed('zehava', 'training_plan', training!.updated_at, plan, `${plan.active.length} ימי אימון`),
    ),
    ...(menu ? [changedMenu(menu.plan)] : []).map((meals) =>
      proposed('dana', 'nutrition_plan', menu!.updated_at, meals, `${meals.length} ארוחות`),
    ),
  ])
}

/** Fewer repetitions in the first exercise, and another exercise in place of the last. */
function changedTraining(stored: unknown) {
  const { active, archive } = readPlan(stored)
  const [first, ...others] = active
  if (!first) return { active, archive }
  // With exercises A, B, C, D the result is lighter A, B, C and the new one in D's place. With A
  // alone, rest is empty, so the new one simply follows it.
  const [exercise, ...rest] = first.exercises ?? []
  // Spreads the old last exercise first, so its other fields carry over and only name and sets are
  // replaced.
  const last = { ...rest.at(-1), name: 'היפ טראסט', sets: [repsSet(8, 12), repsSet(8, 12), repsSet(8, 12)] }
  const lighter = { ...exercise, sets: [repsSet(6, 8), repsSet(6, 8), repsSet(6, 8), repsSet(6, 8)] }
  return { active: [{ ...first, exercises: [lighter, ...rest.slice(0, -1), last] }, ...others], archive }
}

/** More of the first food, and an apple with it. */
function changedMenu([first, ...others]: Meal[]): Meal[] {
  if (!first) return []
  const [item, ...rest] = first.items
  const apple = {
    food: 'תפוח',
    quantity: '1 יחידה (180 גרם)',
    calories: 94,
    protein: 0.5,
    carbs: 25,
    fat: 0.3,
  }
  // Builds new objects around the changed item, so the meal that was read stays untouched. Items
  // a, b, c become a with its new quantity, b, c and the apple.
  return [{ ...first, items: [{ ...item!, quantity: '200 גרם' }, ...rest, apple] }, ...others]
}
