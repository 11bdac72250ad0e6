/**
 * Late is not newer. Whoever stores a whole state tells which one it follows, by the time at which that was written: what
 * hung on its way and arrives last replaces nothing. Of two people, or two devices, the last press stays.
 */
import type { Answer, NewRow, Tables } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { isThereAlready } from './answers.ts'

export interface Written {
  updated_at: string | null
}

type Stamped = { [T in keyof Tables]: 'updated_at' extends keyof Tables[T]['row'] ? T : never }[keyof Tables]
type Row<T extends Stamped> = Tables[T]['row']

interface Known<T extends Stamped> {
  /** The row as it was read, if there is one at hand. */
  follows?: Written | null
  /** What a first row has besides. Without it none is made: who is gone stays so. */
  first?: Partial<Row<T>>
  /** What must be true of the row when it is changed. */
  isStill?: (now: Row<T>) => boolean
}

/**
 * The one row that `key` names: a person's day, a product. Only the columns in `change` are touched. No row comes back
 * where the rules refuse it.
 */
export async function storeRow<T extends Stamped>(
  table: T,
  key: Partial<Row<T>>,
  change: Partial<Row<T>>,
  { follows, first, isStill = () => true }: Known<T>,
): Promise<Answer<Row<T>[]>> {
  // All of these tables have its columns, and nothing here names others.
  const rows = sb.from(table as 'clients')
  const withKey = <Q extends { eq(column: 'email', value: string): Q }>(question: Q): Q =>
    Object.entries(key).reduce((asked, [name, value]) => asked.eq(name as 'email', value as string), question)

  async function write(state: string | null): Promise<Answer<object[]>> {
    if (state) {
      const latest = withKey(rows.update(change as Partial<Row<'clients'>>)).eq('updated_at', state)
      return latest.returning()
    }
    if (!first) return { data: [], error: null }
    return rows.insert({ ...key, ...first, ...change } as NewRow<'clients'>).returning()
  }

  for (let state = follows?.updated_at ?? null; ; ) {
    const answer = (await write(state)) as Answer<Row<T>[]>
    const isOvertaken = isThereAlready(answer.error) || answer.data?.length === 0
    if (!isOvertaken) return answer
    const { data, error } = await withKey(rows.select()).maybeOne()
    if (error) return { data: null, error }
    const now = data && isStill(data as Row<T>) ? data.updated_at : null
    if (now === state) return answer
    state = now
  }
}

type People = 'clients' | 'coaches'

/** What somebody's own row holds of him. */
export const changePerson = <T extends People>(
  table: T,
  email: string,
  change: Partial<Row<T>>,
  follows?: Written | null,
  isStill?: (now: Row<T>) => boolean,
): Promise<Answer<Row<T>[]>> => storeRow(table, { email } as Partial<Row<T>>, change, { follows, isStill })
