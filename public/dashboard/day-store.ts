/**
 * A row of the day is stored whole, and tells which state it follows: one that hung and arrives last replaces nothing.
 * Of his two devices the last press stays.
 */
import type { Answer, NewRow } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { storeLatest } from '../session/latest.ts'
import type { Key } from './day-row.ts'

type Table = 'daily_steps' | 'daily_habits' | 'daily_cardio'

interface Written {
  updated_at: string | null
}

export function dayStore<T extends Table>(table: T) {
  // All of them have these columns, and nothing here asks for others.
  const rows = sb.from(table as 'daily_habits')
  /** When the state that this page knows was written, by person and day. */
  const seen = new Map<string, string | null>()
  const nameOf = ({ client_email, date }: Key) => `${client_email} ${date}`
  const ofDay = ({ client_email, date }: Key) =>
    rows.select('updated_at').eq('client_email', client_email).eq('date', date).maybeOne()

  /** What was read, or null when there is no row yet. */
  const saw = (key: Key, row: Written | null | undefined): unknown =>
    seen.set(nameOf(key), row?.updated_at ?? null)

  async function write(key: Key, values: Omit<Partial<NewRow<T>>, 'updated_at'>): Promise<Answer<Written[]>> {
    const state = { ...values, updated_at: new Date().toISOString() } as object // the database sets its own time
    const answer = await storeLatest<Written>(seen.get(nameOf(key)) ?? null, {
      look: () => ofDay(key),
      write: (follows) =>
        follows
          ? rows
              .update(state)
              .eq('client_email', key.client_email)
              .eq('date', key.date)
              .eq('updated_at', follows)
              .returning('updated_at')
          : rows.insert({ ...key, ...state }).returning('updated_at'),
    })
    if (answer.data?.[0]) saw(key, answer.data[0])
    return answer
  }

  return { saw, write }
}
