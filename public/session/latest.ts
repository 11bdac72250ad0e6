/**
 * Late is not newer. Whoever stores a whole state tells which one it follows, by the time at which that was written: what
 * hung on its way and arrives last replaces nothing. Of two people, or two devices, the last press stays.
 */
import type { Answer, Tables } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { isThereAlready } from './answers.ts'

interface Written {
  updated_at: string | null
}

interface Stored<Row> {
  /** When the row was written, as it stands now; null when there is none. */
  look(): PromiseLike<Answer<Written | null>>
  /** Changes it, while it is still the one that was written then, or stores the first. */
  write(follows: string | null): PromiseLike<Answer<Row[]>>
}

/** `follows`: what is known of the row, perhaps no longer true. No row comes back where the rules refuse the change. */
export async function storeLatest<Row>(follows: string | null, row: Stored<Row>): Promise<Answer<Row[]>> {
  const answer = await row.write(follows)
  const isOvertaken = isThereAlready(answer.error) || answer.data?.length === 0
  if (!isOvertaken) return answer
  const { data, error } = await row.look()
  if (error) return { data: null, error }
  const now = data?.updated_at ?? null
  return now === follows ? answer : storeLatest(now, row)
}

type People = 'clients' | 'coaches'
type Person<T extends People> = Tables[T]['row']

/**
 * What somebody's own row holds of him. `follows`: the row that is known, if there is one at hand. `isStill`: what must
 * be true of the row when it is changed.
 */
export async function changePerson<T extends People>(
  table: T,
  email: string,
  change: Partial<Person<T>>,
  follows?: Written | null,
  isStill: (now: Person<T>) => boolean = () => true,
): Promise<Answer<Person<T>[]>> {
  // Both tables have these columns, and nothing here asks for others.
  const rows = sb.from(table as 'clients')
  const look = async (): Promise<Answer<Written | null>> => {
    const { data, error } = await rows.select().eq('email', email).maybeOne()
    if (error) return { data: null, error }
    return { data: data && isStill(data as Person<T>) ? data : null, error: null }
  }
  const known = follows ? { data: follows, error: null } : await look()
  if (known.error) return known
  return storeLatest(known.data?.updated_at ?? null, {
    look,
    async write(state) {
      if (!state) return { data: [], error: null }
      const latest = rows.update(change).eq('email', email).eq('updated_at', state)
      return (await latest.returning()) as Answer<Person<T>[]>
    },
  })
}
