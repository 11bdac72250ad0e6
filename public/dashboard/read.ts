/** His own row, and before all else his plan, menu, newest workouts and package, which are read together. */
import type { Answer } from '../../backend/client/client.ts'
import { type DayTargets, stripNonMeals } from '../../domain/nutrition/menu.ts'
import { readPlan } from '../../domain/training/plan.ts'
import { sb } from '../backend.ts'
import { whenLineIsBack } from '../device/line.ts'
import { changed } from '../ui/draw.ts'
import { app, asHim } from './state.ts'

/** What he has changed himself since the question counts more than its answer. */
export async function readTrainee(): Promise<void> {
  const known = JSON.stringify(app.clientData)
  const { data, error } = await asHim((email) => sb.from('clients').select().eq('email', email).maybeOne())
  if (error) return void whenLineIsBack(readTrainee)
  if (JSON.stringify(app.clientData) !== known) return readTrainee()
  if (data) app.clientData = data
  changed()
}

/** What can't be read keeps what was known, marked as not read, and is read again when the line is back. */
export async function readPlans(): Promise<void> {
  await Promise.all([readTrainingPlan(), readMenu(), readLogs(), readPackage()])
  if (Object.values(app.reading).includes('failed')) whenLineIsBack(readPlans)
}

/** Only the newest question counts: an older answer may come last. */
function reader<T>(
  what: keyof typeof app.reading,
  ask: (email: string) => PromiseLike<Answer<T>>,
  take: (data: T) => void,
) {
  let newest = 0
  return async (): Promise<void> => {
    const question = ++newest
    const { data, error } = await asHim(ask)
    if (question !== newest) return
    app.reading[what] = error ? 'failed' : 'read'
    if (!error) take(data)
    changed()
  }
}

const readTrainingPlan = reader(
  'plan',
  (email) => sb.from('training_plans').select('plan').eq('client_email', email).maybeOne(),
  (row) => {
    app.trainingPlanLocal = readPlan(row?.plan).active
  },
)

const readMenu = reader(
  'menu',
  (email) => sb.from('nutrition_plans').select('plan,day_targets').eq('client_email', email).maybeOne(),
  (row) => {
    app.nutritionPlanLocal = stripNonMeals(row?.plan).plan
    app.nutritionTargets = (row?.day_targets ?? null) as DayTargets | null
  },
)

const NEWEST_LOGS = 30

/** Also after a workout was saved or deleted. */
export const readLogs = reader(
  'logs',
  (email) => {
    const own = sb.from('workout_logs').select().eq('client_email', email)
    return own.order('log_date', 'desc').order('created_at', 'desc').limit(NEWEST_LOGS)
  },
  (rows) => {
    app.workoutLogs = rows
  },
)

const readPackage = reader(
  'package',
  (email) => {
    const own = sb.from('client_packages').select().eq('client_email', email)
    return own.order('created_at', 'desc').limit(1).maybeOne()
  },
  (row) => {
    app.clientPackage = row
  },
)
