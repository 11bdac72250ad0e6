/**
 * A row of the day is stored whole, and tells which state it follows: one that hung and arrives last replaces nothing.
 * Of his two devices the last press stays.
 */
import type { Answer, NewRow, Tables } from '../../backend/client/client.ts'
import { storeRow, type Written } from '../rows/latest.ts'
import type { Key } from './day-row.ts'

type Table = 'daily_steps' | 'daily_habits' | 'daily_cardio'

export function dayStore<T extends Table>(table: T) {
  /** When the state that this page knows was written, by person and day. */
  const seen = new Map<string, Written | null | undefined>()
  const nameOf = ({ client_email, date }: Key) => `${client_email} ${date}`

  /** What was read, or null when there is no row yet. */
  const saw = (key: Key, row: Written | null | undefined): unknown => seen.set(nameOf(key), row)

  async function write(
    { client_email, date }: Key,
    values: Omit<Partial<NewRow<T>>, 'updated_at'>,
    pressed?: number,
  ): Promise<Answer<Written[]>> {
    const key = { client_email, date }
    const state = { ...values, updated_at: new Date().toISOString() } // the database sets its own time
    const answer = await storeRow<Table>(table, key, state as Partial<Tables[Table]['row']>, {
      follows: seen.get(nameOf(key)),
      first: {},
      pressed,
    })
    if (answer.data?.[0]) saw(key, answer.data[0])
    return answer
  }

  return { saw, write }
}
