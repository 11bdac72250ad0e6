/**
 * His weigh-ins and circumferences, a row a day, and the one way in which his app writes them. His coach writes into
 * the same rows: only the column that is being saved is sent, so that nobody's other values are touched.
 */
import type { Answer, Tables } from '../../../../backend/client/client.ts'
import { latestWeighed, withDay } from '../../../../domain/body.ts'
import { todayStr } from '../../../../domain/calendar.ts'
import { numbersIn } from '../../../../domain/json.ts'
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { storeRow } from '../../../rows/latest.ts'
import { made, reading } from '../../../rows/reading.ts'
import { type App, app, asHim, changeOwnTrainee } from '../../state.ts'

/** Centimetres, by the names in `girths.ts`. */
export type Girths = Record<string, number>

export type Entry = Pick<
  Tables['progress_entries']['row'],
  'date' | 'weight' | 'body_fat_pct' | 'updated_at'
> & {
  measurements: Girths | null
}

const COLUMNS = 'date,weight,body_fat_pct,measurements,updated_at'
const NEWEST = 90

/** His newest, newest first. */
export const progress = reading(async (_: App) =>
  made(
    await asHim((email) => {
      const own = sb.from('progress_entries').select(COLUMNS).eq('client_email', email)
      return own.order('date', 'desc').limit(NEWEST)
    }),
    (rows): Entry[] => rows.map((row) => ({ ...row, measurements: numbersIn(row.measurements) })),
  ),
)

export const loadProgressEntries = (): Promise<unknown> => progress.load(app)

/** None as well while they are not read. */
export const entries = (): readonly Entry[] => progress.of(app) ?? []

/** Null: he did not step on the scale today, as far as is known. */
export const todayWeight = (): number | null =>
  entries().find(({ date }) => date === todayStr())?.weight || null

/** Of his newest weigh-in, or what his own row says while there is none. */
export const newestWeight = (): number | null =>
  latestWeighed(entries())?.weight ?? (app.clientData?.current_weight || null)

/** Why it was not stored, or null when it was. Only this one column of the day is written. */
export async function writeEntry(
  change: { weight: number } | { measurements: Girths },
  date = todayStr(),
): Promise<string | null> {
  return refusal(await store(change, date), 'לא נשמר')
}

/** The trainee weighs himself. What his row says of it follows in the database. */
export async function weighIn(kilograms: number): Promise<string | null> {
  const weight = Math.round(kilograms * 100) / 100 // as the day's entry keeps it
  const problem = await writeEntry({ weight })
  if (problem !== null) return problem
  changeOwnTrainee({ current_weight: weight })
  return null
}

async function store(change: Partial<Entry>, date: string): Promise<Answer<Entry[]>> {
  const key = { client_email: app.currentEmail, date }
  const answer = (await storeRow('progress_entries', key, change, {
    follows: entries().find((entry) => entry.date === date),
    first: { coach_email: app.clientData?.coach_email ?? '' },
    newer: (now) => hold(now as Entry),
  })) as Answer<Entry[]>
  if (answer.data?.[0]) hold(answer.data[0])
  return answer
}

const hold = (entry: Entry): void => progress.change(app, (known) => withDay(known, entry))
