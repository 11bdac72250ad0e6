/** The trainee's weigh-ins and circumferences, one row a day. The coach writes to the same rows. */
import type { Answer, Picked, Tables } from '../../../../backend/client/client.ts'
import { isWeight, latestWeighed, withDay, withNewest } from '../../../../domain/body.ts'
import { currentDay } from '../../../../domain/calendar.ts'
import { numbersIn } from '../../../../domain/json.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { storeRow } from '../../../rows/latest.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { isMeant } from '../../../shared/measuring/doubts.ts'
import { toast } from '../../../ui/toast.ts'
import { type App, app, asTrainee, changeOwnTrainee } from '../../state.ts'

/** Centimetres, by the keys in `girths.ts`. */
type Girths = Record<string, number>

const COLUMNS = 'date,weight,body_fat_pct,measurements,updated_at'
export interface WeighIn extends Picked<Tables['progress_entries']['row'], typeof COLUMNS> {
  measurements: Girths | null
}

const NEWEST = 90

/** The trainee's newest weigh-ins, newest first. */
export const progress = reading(async (_: App) =>
  mapAnswer(
    await asTrainee((email) => {
      const query = sb.from('progress_entries').select(COLUMNS).eq('client_email', email)
      return query.order('date', 'desc').limit(NEWEST)
    }),
    (rows): WeighIn[] => rows.map((row) => ({ ...row, measurements: numbersIn(row.measurements) })),
  ),
)

/** The values that personal records and the last known body fat come from. */
type Measured = Pick<WeighIn, 'date' | 'weight' | 'body_fat_pct' | 'measurements'>

const allMeasured = reading(async (_: App) =>
  mapAnswer(
    await asTrainee((email) => {
      const rows = sb.from('progress_entries').select('date,weight,body_fat_pct,measurements')
      return rows.eq('client_email', email).order('date', 'desc')
    }),
    (rows): Measured[] => rows.map((row) => ({ ...row, measurements: numbersIn(row.measurements) })),
  ),
)

/** All weigh-ins ever, newest first. Undefined until they have loaded. */
export function everyWeighIn(): readonly Measured[] | undefined {
  allMeasured.begin(app)
  const all = allMeasured.of(app)
  return all && withNewest(all, weighIns())
}

export const loadWeighIns = (): Promise<unknown> => progress.load(app)

/** Also empty while the weigh-ins haven't loaded. */
export const weighIns = (): readonly WeighIn[] => progress.of(app) ?? []

export const weighInOn = (day: string): WeighIn | undefined => weighIns().find(({ date }) => date === day)

/** Null when no weigh-in of today is known. */
export const todayWeight = (): number | null => weighInOn(currentDay())?.weight || null

/** The weight of the newest weigh-in, or the one in the trainee's row when there is none. */
export const newestWeight = (): number | null =>
  latestWeighed(weighIns())?.weight ?? (app.clientData?.current_weight || null)

/** Changes some of a day's circumferences. An emptied one is removed. */
export function saveGirths(
  changes: Partial<Record<string, number | null>>,
  date: string,
): Promise<Answer<WeighIn[]>> {
  const taken = Object.entries({ ...weighInOn(date)?.measurements, ...changes }).filter(
    ([, value]) => value && value > 0,
  )
  return store({ measurements: Object.fromEntries(taken) as Girths }, date)
}

/** Saves today's weight. The database copies it to the trainee's row. If it wasn't stored, a toast says why. */
export async function weighIn(kilograms: number | null): Promise<boolean> {
  const isValid = kilograms !== null && isWeight(kilograms)
  if (!isValid) toast('משקל לא תקין', 'err')
  if (!isValid || !(await isMeant(kilograms, currentDay(), weighIns()))) return false
  const weight = Math.round(kilograms * 100) / 100 // rounded like the stored value
  const isStored = succeeded(await store({ weight }, currentDay()), 'לא נשמר', 'שגיאה בשמירה')
  if (isStored) changeOwnTrainee({ current_weight: weight })
  return isStored
}

async function store(change: Partial<WeighIn>, date: string): Promise<Answer<WeighIn[]>> {
  const key = { client_email: app.currentEmail, date }
  const answer = (await storeRow('progress_entries', key, change, {
    follows: weighInOn(date),
    ifNew: { coach_email: app.clientData?.coach_email ?? '' },
    newer: (now) => putWeighIn(now as WeighIn),
  })) as Answer<WeighIn[]>
  if (answer.data?.[0]) putWeighIn(answer.data[0])
  return answer
}

const putWeighIn = (weighedIn: WeighIn): void => progress.change(app, (known) => withDay(known, weighedIn))
