/**
 * Adds a row to a library once. An answer can get lost after its row was stored: pressed again, the same row is looked
 * for first. One for each form.
 */
import type { Answer, NewRow } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { isPassing } from '../../session/once.ts'
import type { TableName } from './library.ts'

type Table = TableName | 'custom_exercises'

export const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other)

export function addOnce<Row extends object>(table: Table, read: () => Promise<readonly Row[] | undefined>) {
  let isUnsure = false
  return async (wanted: object): Promise<Answer<Row[]>> => {
    const all = isUnsure ? await read() : []
    const stands = all?.find((row) =>
      Object.entries(wanted).every(([column, value]) => isSame(value, row[column as keyof Row])),
    )
    if (stands) return { data: [stands], error: null }
    const answer = await sb
      .from(table)
      .insert(wanted as NewRow<Table>)
      .returning()
    isUnsure = !!answer.error && isPassing(answer.error)
    return answer as Answer<Row[]>
  }
}
