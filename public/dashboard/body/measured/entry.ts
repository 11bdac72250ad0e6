/**
 * His weigh-ins and circumferences, a row a day, and the one way in which his app writes them. His coach writes into
 * the same rows: only the column that is being saved is sent, so that nobody's other values are touched.
 */
import type { Answer, Tables } from '../../../../backend/client/client.ts'
import { latestWeighed, withDay } from '../../../../domain/body.ts'
import { todayStr } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { whenLineIsBack, within } from '../../../device/line.ts'
import { refusal } from '../../../session/answers.ts'
import { changed } from '../../../ui/draw.ts'
import { app, type Reading } from '../../state.ts'

/** Centimetres, by the names in `girths.ts`. */
export type Girths = Record<string, number>

export type Entry = Pick<Tables['progress_entries']['row'], 'date' | 'weight' | 'body_fat_pct'> & {
  measurements: Girths | null
}

const COLUMNS = 'date,weight,body_fat_pct,measurements'
const NEWEST = 90
const PATIENCE = 15

export const progress = {
  reading: 'loading' as Reading,
  /** His newest, newest first. */
  entries: [] as Entry[],
}

let written = 0

export async function loadProgressEntries(): Promise<void> {
  const before = written
  const question = sb.from('progress_entries').select(COLUMNS).eq('client_email', app.currentEmail)
  const answer = await within(PATIENCE, question.order('date', 'desc').limit(NEWEST))
  if (before !== written) return loadProgressEntries() // it may have been read before that was stored
  progress.reading = answer?.data ? 'read' : 'failed'
  if (answer?.data) progress.entries = answer.data as Entry[]
  else whenLineIsBack(loadProgressEntries)
  changed()
}

/** Null: he did not step on the scale today, as far as is known. */
export const todayWeight = (): number | null =>
  progress.entries.find(({ date }) => date === todayStr())?.weight || null

/** Of his newest weigh-in, or what his own row says while there is none. */
export const newestWeight = (): number | null =>
  latestWeighed(progress.entries)?.weight ?? (app.clientData?.current_weight || null)

/** Why it was not stored, or null when it was. Only this one column of the day is written. */
export async function writeEntry(
  change: { weight: number } | { measurements: Girths },
  date = todayStr(),
): Promise<string | null> {
  const answer = await within(PATIENCE, store(change, date))
  return answer ? refusal(answer, 'לא נשמר') : 'אין תשובה מהשרת'
}

/** The trainee weighs himself. What his row says of it follows in the database. */
export async function weighIn(kilograms: number): Promise<string | null> {
  const weight = Math.round(kilograms * 100) / 100 // as the day's entry keeps it
  const problem = await writeEntry({ weight })
  if (problem !== null) return problem
  if (app.clientData) app.clientData.current_weight = weight
  changed()
  return null
}

async function store(change: Partial<Entry>, date: string): Promise<Answer<Entry[]>> {
  const client_email = app.currentEmail
  const update = () =>
    sb
      .from('progress_entries')
      .update(change)
      .eq('client_email', client_email)
      .eq('date', date)
      .returning(COLUMNS) as PromiseLike<Answer<Entry[]>>
  let answer = await update()
  if (!answer.error && !answer.data.length) {
    const row = { client_email, coach_email: app.clientData?.coach_email ?? '', date, ...change }
    answer = (await sb.from('progress_entries').insert(row).returning(COLUMNS)) as Answer<Entry[]>
    // His coach, or his other device, was quicker by a moment.
    if (answer.error?.code === '23505') answer = await update()
  }
  if (answer.data?.[0]) hold(answer.data[0])
  return answer
}

function hold(entry: Entry): void {
  written += 1
  progress.entries = withDay(progress.entries, entry)
  changed()
}
