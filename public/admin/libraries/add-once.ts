/**
 * Adds a row to a library only once. After a lost answer the row may be stored already, so the next press looks for it
 * first. Create one of these for each form.
 */
import type { Answer, Failure, NewRow } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { isTemporary } from '../../rows/once.ts'
import type { TableName } from './library.ts'

type Table = TableName | 'custom_exercises'

export const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other)

export function addOnce<Row extends object>(table: Table, read: () => Promise<readonly Row[] | undefined>) {
  /** The failure of the last press, if its row may have been stored all the same. */
  let unsure: Failure | null = null
  return async (wanted: object): Promise<Answer<Row[]>> => {
    const all = unsure ? await read() : []
    if (!all) return { data: null, error: unsure! }
    const stored = all.find((row) =>
      Object.entries(wanted).every(([column, value]) => isSame(value, row[column as keyof Row])),
    )
    if (stored) return { data: [stored], error: null }
    const answer = await sb
      .from(table)
      .insert(wanted as NewRow<Table>)
      .returning()
    unsure = answer.error && isTemporary(answer.error) ? answer.error : null
    return answer as Answer<Row[]>
  }
}
