/** His plan, menu, newest workouts and package: read together, before all else. */
import type { Answer } from '../../backend/client/client.ts'
import { type DayTargets, stripNonMeals } from '../../domain/nutrition/menu.ts'
import { readPlan } from '../../domain/training/plan.ts'
import { sb } from '../backend.ts'
import { whenLineIsBack } from '../device/line.ts'
import { changed } from '../ui/draw.ts'
import { app, type Reading } from './state.ts'

const NEWEST_LOGS = 30

/** What can't be read keeps what was known, marked as not read, and is read again when the line is back. */
export async function readPlans(): Promise<void> {
  await Promise.all([readTrainingPlan(), readMenu(), readLogs(), readPackage()])
  changed()
  if (Object.values(app.reading).includes('failed')) whenLineIsBack(readPlans)
}

async function readTrainingPlan(): Promise<void> {
  const own = sb.from('training_plans').select('plan').eq('client_email', app.currentEmail)
  const answer = await own.maybeOne()
  app.reading.plan = readingOf(answer)
  if (!answer.error) app.trainingPlanLocal = readPlan(answer.data?.plan).active
}

async function readMenu(): Promise<void> {
  const own = sb.from('nutrition_plans').select('plan,day_targets').eq('client_email', app.currentEmail)
  const answer = await own.maybeOne()
  app.reading.menu = readingOf(answer)
  if (answer.error) return
  app.nutritionPlanLocal = stripNonMeals(answer.data?.plan).plan
  app.nutritionTargets = (answer.data?.day_targets ?? null) as DayTargets | null
}

/** Also after a workout was saved or deleted. */
export async function readLogs(): Promise<void> {
  const own = sb.from('workout_logs').select().eq('client_email', app.currentEmail)
  const answer = await own.order('log_date', 'desc').order('created_at', 'desc').limit(NEWEST_LOGS)
  app.reading.logs = readingOf(answer)
  if (!answer.error) app.workoutLogs = answer.data
  changed()
}

async function readPackage(): Promise<void> {
  const own = sb.from('client_packages').select().eq('client_email', app.currentEmail)
  const answer = await own.order('created_at', 'desc').limit(1).maybeOne()
  app.reading.package = readingOf(answer)
  if (!answer.error) app.clientPackage = answer.data
}

const readingOf = ({ error }: Answer<unknown>): Reading => (error ? 'failed' : 'read')
