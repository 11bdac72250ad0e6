/**
 * Saves columns of a row without overwriting newer changes. The caller names the version that it edited (`follows`),
 * by its `updated_at`. If another version was stored since, the time of the press decides. A fresh press overwrites a
 * version that this page hadn't loaded yet. A save that was delayed on its way never overwrites a version stored after
 * its press. So between two people or two devices, the last press wins.
 */
import type { Answer, Change, Failure, NewRow, Tables } from '../../backend/client/client.ts'
import { isSame } from '../../domain/draft.ts'
import { sb } from '../backend.ts'
import { isByRules, isThereAlready } from './answers.ts'
import { isTemporary, requestKeyFor } from './once.ts'

export interface Written {
  updated_at: string | null
}

type Stamped = { [T in keyof Tables]: 'updated_at' extends keyof Tables[T]['row'] ? T : never }[keyof Tables]
type Row<T extends Stamped> = Tables[T]['row']

interface SaveOptions<T extends Stamped> {
  /** The row as this page read it, if it did. */
  follows?: Written | null
  /** Further columns for a row that doesn't exist yet. Without them none is created, so a deleted row stays deleted. */
  ifNew?: Partial<Row<T>>
  /** Further changes, made after this one in the same transaction. */
  also?: readonly Change[]
  /** Checked when the row has changed since it was read: false leaves it as it is. */
  isStill?: (now: Row<T>) => boolean
  /** When the user pressed the button, in ms since 1970. Needed only if that was before this call. */
  pressed?: number
  /** Called with the stored row when it is newer than the press. The save then fails, with a message for the user. */
  newer?: (now: Row<T>) => void
}

/** Changes that were sent but never answered, by row. If one turns out to be stored, it is this page's own. */
const unanswered = new Map<string, object[]>()

/** A save within this many ms of its press never counts as delayed: of two such saves, the last to arrive wins. */
const AT_ONCE = 1000

const NEWER = 'בינתיים נשמרה כאן גרסה חדשה יותר. בדוק אותה ונסה שוב.'

/**
 * Updates the row that `key` names (a trainee's day, a product), but only the columns in `change`. Returns no rows if
 * the row rules refuse the change.
 */
export async function storeRow<T extends Stamped>(
  table: T,
  key: Partial<Row<T>>,
  change: Partial<Row<T>>,
  { follows, ifNew, also = [], isStill = () => true, pressed = Date.now(), newer }: SaveOptions<T>,
): Promise<Answer<Row<T>[]>> {
  // A form has nothing left to change when another device has just stored the same values.
  if (follows && !Object.keys(change).length && !also.length)
    return { data: [follows as Row<T>], error: null }
  // Typed as `clients` for simplicity: the only column named here is `updated_at`, which all these tables have.
  const rows = sb.from(table as 'clients')
  const withKey = <Q extends { eq(column: 'email', value: string): Q }>(query: Q): Q =>
    Object.entries(key).reduce(
      (filtered, [name, value]) => filtered.eq(name as 'email', value as string),
      query,
    )

  // After a lost answer, the next press follows the same version. So it has the same key, and `also` counts once.
  const entry = follows ? requestKeyFor(JSON.stringify([key, change, also, follows.updated_at])) : undefined

  async function write(state: string | null): Promise<Answer<object[]>> {
    if (!state && !ifNew) return { data: [], error: null }
    const values = { ...(also.length && key), ...change } // never empty
    const latest = state
      ? withKey(rows.update(values as Partial<Row<'clients'>>)).eq('updated_at', state)
      : rows.insert({ ...key, ...ifNew, ...change } as NewRow<'clients'>)
    if (!also.length) return latest.returning()
    const { data, error } = await sb.transaction([latest.returning(), ...also], entry)
    return error ? { data: null, error } : { data: data[0], error: null }
  }

  const id = JSON.stringify([table, key])
  const { updated_at: _, ...sent } = change as Partial<Written>
  /** The same columns with the values that this page read. */
  const seen = Object.fromEntries(
    Object.keys(sent).map((name) => [name, follows?.[name as keyof Written] ?? null]),
  )
  // Each round retries on the version that it finds. If that hasn't changed since the last try, the row rules
  // refused it.
  for (let state = follows?.updated_at ?? null; ; ) {
    const answer = (await write(state)) as Answer<Row<T>[]>
    const { error: refused } = answer
    // An earlier press has stored this on a newer version of the row, and its answer got lost.
    if (refused?.code === 'other_content') {
      unanswered.delete(id)
      return { data: [{ ...follows, ...change } as Row<T>], error: null }
    }
    const isOvertaken = refused ? isThereAlready(refused) || isByRules(refused) : !answer.data.length
    if (!isOvertaken) {
      rememberUnanswered(id, sent, answer.error)
      return answer
    }
    const { data, error } = await withKey(rows.select()).maybeOne()
    if (error) return { data: null, error }
    const now = data && isStill(data as Row<T>) ? (data as Row<T>) : null
    if ((now?.updated_at ?? null) === state) return answer
    const isForeignChange = now && ![seen, ...(unanswered.get(id) ?? [])].some((old) => hasValues(now, old))
    if (isForeignChange) {
      const isLate = await isWrittenAfter(pressed, now)
      if (isLate.error) return isLate
      if (isLate.data) {
        newer?.(now)
        return { data: null, error: { code: '', message: NEWER, status: 409 } }
      }
    }
    state = now?.updated_at ?? null
  }
}

/** Remembers changes whose save got no answer, because they may have been stored. Forgets them after the next save. */
function rememberUnanswered(id: string, sent: object, error: Failure | null): void {
  if (!error) unanswered.delete(id)
  else if (isTemporary(error)) unanswered.set(id, [...(unanswered.get(id) ?? []), sent])
}

/** Was the row written after the press? Asks the database for its time: the clocks of two phones may be hours apart. */
async function isWrittenAfter(pressed: number, { updated_at }: Written): Promise<Answer<boolean>> {
  const askedAt = Date.now()
  if (askedAt - pressed < AT_ONCE) return { data: false, error: null }
  const { data: now, error } = await sb.rpc('time_now')
  if (error) return { data: null, error }
  const ago = (askedAt + Date.now()) / 2 - pressed
  return { data: Date.parse(updated_at!) > Date.parse(now!) - ago, error: null }
}

type People = 'clients' | 'coaches'

/** Updates columns of a trainee's or a coach's row. */
export const changePerson = <T extends People>(
  table: T,
  email: string,
  change: Partial<Row<T>>,
  follows?: Written | null,
): Promise<Answer<Row<T>[]>> => storeRow(table, { email } as Partial<Row<T>>, change, { follows })

/** Returns whether the row has all the values that were sent. */
export const hasValues = (row: object, sent: object): boolean =>
  Object.entries(sent).every(
    ([name, value]) => value === undefined || isSame(value, row[name as keyof typeof row]),
  )
