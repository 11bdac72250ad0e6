/**
 * Stores the changed columns of daily rows, so that two devices keep each other's entries. Each save names the version
 * that it follows: one that was delayed on its way can't overwrite a newer one.
 */
import type { Answer, NewRow, Tables } from '../../backend/client/client.ts'
import { changedFields } from '../../domain/draft.ts'
import { storeRow, type Written } from '../rows/latest.ts'
import type { Key } from './day-row.ts'

type Table = 'daily_steps' | 'daily_habits' | 'daily_cardio'

export function dayStore<T extends Table>(table: T) {
  /** The newest version that this page knows, with the values that it shows, by person and day. */
  const seen = new Map<string, Written | null | undefined>()
  const nameOf = ({ client_email, date }: Key) => `${client_email} ${date}`

  /** Call with each row that was loaded, or null when there is none yet. */
  const noteVersion = (key: Key, row: Written | null | undefined): unknown => seen.set(nameOf(key), row)

  async function write(
    { client_email, date }: Key,
    values: Omit<Partial<NewRow<T>>, 'updated_at'>,
    pressed?: number,
  ): Promise<Answer<Written[]>> {
    const key = { client_email, date }
    const follows = seen.get(nameOf(key))
    const change = changedFields(follows ?? {}, values)
    const answer = await storeRow<Table>(table, key, change as Partial<Tables[Table]['row']>, {
      follows,
      ifNew: values as Partial<Tables[Table]['row']>,
      pressed,
    })
    if (answer.data?.[0]) noteVersion(key, { ...answer.data[0], ...values })
    return answer
  }

  return { noteVersion, write }
}
