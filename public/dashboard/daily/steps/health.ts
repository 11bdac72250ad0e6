/** Syncs today's steps from the phone's health app. That needs the page to run inside the app's shell. */
import { isWeight, latestWeighed } from '../../../../domain/body.ts'
import { currentDay, dayOf } from '../../../../domain/calendar.ts'
import { number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { type DeviceHealth, deviceHealth } from '../../../device/app-shell.ts'
import { toast } from '../../../ui/toast.ts'
import { progress } from '../../body/measured/weigh-ins.ts'
import { app } from '../../state.ts'
import { setSteps, stepsToday } from './steps.ts'
import { togglePedometer, walkingIsOn } from './walking.ts'

/**
 * The shell offers one of two interfaces, told apart by `stepsByDay`: one gives sums per day, the
 * other single records. The `in` checks below narrow to the same two types.
 */
type DaySums = Extract<DeviceHealth, { stepsByDay: unknown }>
type Records = Exclude<DeviceHealth, DaySums>

/** Returns whether the sync succeeded. `silent` shows no toasts, for syncs that the trainee didn't ask for. */
export async function syncHealthActivity(silent = false): Promise<boolean> {
  const say: typeof toast = (...words) => silent || toast(...words)
  const health = deviceHealth()
  if (!health) {
    if (silent) return false
    // Walking mode is the substitute outside the shell. It is toggled only while off, since a
    // second press on sync would otherwise stop it.
    if (!walkingIsOn()) await togglePedometer()
    say('סנכרון עם אפליקציית הבריאות זמין רק באפליקציה המותקנת 📱 — בינתיים מצב הליכה/הזנה ידנית', 'info', {
      seconds: 5,
    })
    return false
  }
  try {
    // Noted before the first wait. If midnight passes while the health app answers, the sum
    // belongs to the old day and must not be stored under the new one.
    const date = currentDay()
    const midnight = new Date()
    midnight.setHours(0, 0, 0, 0)
    const problem = 'stepsByDay' in health ? await prepare(health) : null
    if (problem) {
      say(problem, 'err', { seconds: 6 })
      return false
    }
    const steps =
      'stepsByDay' in health ? await sumOfDay(health, midnight) : await sumOfRecords(health, midnight)
    // A failed reading also ends up as 0, so 0 must not overwrite the stored count.
    if (steps > 0 && date === currentDay()) {
      // A silent sync leaves a higher typed number alone: 12,000 typed stays when the health app
      // says 5,400. A sync that the trainee pressed for replaces it.
      const outcome = await setSteps(steps, 'health', { keepsTyped: silent })
      if (outcome !== 'stored') {
        say('שגיאה בשמירה', 'err')
        return false
      }
    }
    // The weight is an extra: if it fails, the sync of the steps still counts as successful.
    if (!('stepsByDay' in health)) await takeWeight(health).catch(() => {})
    say(`⌚ סונכרן מהבריאות: ${number(stepsToday())} צעדים ✓`)
    return true
  } catch {
    say('שגיאה בסנכרון הבריאות', 'err')
    return false
  }
}

/** Asks for permission. Returns why the health app can't be read, or null when it can. */
async function prepare(health: DaySums): Promise<string | null> {
  // A shell without this method counts as available, and a failing check as unavailable.
  const isAvailable = health.isAvailable ? await health.isAvailable().catch(() => false) : true
  if (!isAvailable)
    return 'אפליקציית הבריאות לא זמינה במכשיר — התקן "Health Connect" (אנדרואיד) / ודא שאפליקציית "בריאות" פעילה (iPhone)'
  try {
    await health.requestPermission?.(['steps', 'workouts'])
    return null
  } catch {
    return 'לא אושרה הרשאה לאפליקציית הבריאות'
  }
}

/**
 * Anything that isn't a number adds 0, so one bad entry can't turn the total into NaN: 5000, NaN
 * and 401 give 5401.
 */
const sum = (values: readonly unknown[]): number =>
  Math.round(values.reduce<number>((total, value) => total + (Number(value) || 0), 0))

async function sumOfDay(health: DaySums, midnight: Date): Promise<number> {
  const days = await health.stepsByDay(midnight, new Date()).catch(() => [])
  return sum(days.map(({ value }) => value))
}

/**
 * Unlike in `prepare`, a refused permission isn't reported. The records are asked for anyway, and
 * a failure there gives 0 steps.
 */
async function sumOfRecords(health: Records, midnight: Date): Promise<number> {
  await health.requestPermission?.(['steps', 'weight', 'sleep']).catch(() => {})
  const records = await health.records('steps', midnight, new Date()).catch(() => [])
  return sum(records.map(({ count, value }) => count ?? value))
}

const MONTH = 30 * 24 * 3_600_000

/** Takes only a weight from after the last weigh-in: an older one would replace the trainee's at every start. */
async function takeWeight(health: Records): Promise<void> {
  // Takes the last record of the past 30 days, which counts on the list running from oldest to
  // newest.
  const last = (await health.records('weight', new Date(Date.now() - MONTH), new Date())).at(-1)
  // Rounds to one decimal: 81.26 becomes 812.6, then 813, then 81.3. Without a record it is 0.
  const weight = Math.round((last?.kilograms ?? 0) * 10) / 10
  if (!last?.at || !isWeight(weight)) return
  const { data: weighIns } = await progress.answer(app)
  const weighed = latestWeighed(weighIns ?? [])
  // Stops when the weigh-ins couldn't be read, as there is nothing to compare with. A weight from
  // the day of the last weigh-in is skipped too.
  if (!weighIns || (weighed && dayOf(new Date(last.at)) <= weighed.date)) return
  await sb.from('clients').update({ current_weight: weight }).eq('email', app.currentEmail)
}
