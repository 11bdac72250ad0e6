/** Loads the trainee's plan, menu, newest workouts and package, which come before all other data. */
import { type DayTargets, type Meal, readDayTargets, stripNonMeals } from '../../domain/nutrition/menu.ts'
import { dayTitle, readPlan, type StoredDay } from '../../domain/training/plan.ts'
import { sb } from '../backend.ts'
import { mapAnswer, reading } from '../rows/reading.ts'
import { type App, app, asTrainee, type WorkoutLog } from './state.ts'

const NEWEST_LOGS = 30
const NEWEST_PACKAGES = 30

export const plan = reading(async (_: App) =>
  mapAnswer(
    await asTrainee((email) => sb.from('active_plans').select('plan').eq('client_email', email).maybeOne()),
    (row) => readPlan(row?.plan).active,
  ),
)

export const menu = reading(async (_: App) =>
  mapAnswer(
    await asTrainee((email) =>
      sb.from('nutrition_plans').select('plan,day_targets,avoid').eq('client_email', email).maybeOne(),
    ),
    (row) => ({
      meals: stripNonMeals(row?.plan).plan,
      targets: readDayTargets(row?.day_targets),
      avoid: row?.avoid ?? [],
    }),
  ),
)

export const logs = reading((_: App) =>
  asTrainee((email) => {
    const query = sb.from('workout_logs').select().eq('client_email', email)
    return query.order('log_date', 'desc').order('created_at', 'desc').limit(NEWEST_LOGS)
  }),
)

/** What the trainee bought from their present and earlier coaches, newest first. */
export const clientPackages = reading((_: App) =>
  asTrainee((email) => {
    const query = sb.from('client_packages').select().eq('client_email', email)
    return query.order('created_at', 'desc').limit(NEWEST_PACKAGES)
  }),
)

export const readPlans = (): Promise<unknown> =>
  Promise.all([plan, menu, logs, clientPackages].map((read) => read.load(app)))

/** Also called after a workout was saved or deleted. */
export const readLogs = (): Promise<unknown> => logs.load(app)

// Before they have loaded, these look as if there were no data. Never save anything based on them.

/** The days of the training plan as stored. `openDays` completes them. */
export const trainingPlanLocal = (): readonly StoredDay[] => plan.of(app) ?? []
/** The names of the plan's days. Undefined until it has loaded. */
export const dayNames = (): string[] | undefined => plan.of(app)?.map(dayTitle)
export const nutritionPlanLocal = (): readonly Meal[] => menu.of(app)?.meals ?? []
export const nutritionTargets = (): DayTargets | null => menu.of(app)?.targets ?? null
/** Words for what the trainee doesn't eat. */
export const avoidedFoods = (): readonly string[] => menu.of(app)?.avoid ?? []
/** The trainee's 30 newest workouts, newest first. */
export const workoutLogs = (): readonly WorkoutLog[] => logs.of(app) ?? []
