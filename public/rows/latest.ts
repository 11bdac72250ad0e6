/**
 * Saves columns of a row without overwriting newer changes. The caller names the version that it edited (`follows`). If
 * somebody has changed the same columns since, the time of the press decides: a fresh press wins, also over a version that
 * this page hadn't loaded yet. A save that was delayed on its way never overwrites a version stored after its press.
 */
import {
  type Answer,
  type Change,
  type NewRow,
  serverTime,
  type Tables,
} from '../../backend/client/client.ts'
import { isSame } from '../../domain/draft.ts'
import { sb } from '../backend.ts'
import { isTemporary, refusal } from './answers.ts'
import { once } from './once.ts'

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
  /** A row with these values stays as it is, as if it was gone. */
  unless?: Partial<Row<T>>
  /** When the user pressed the button, in ms since 1970. Needed only if that was before this call. */
  pressed?: number
  /** Called with the stored row when it is newer than the press. The save then fails, with a message for the user. */
  newer?: (now: Row<T>) => void
  /** Names the row, if its key may change with the save. */
  id?: string
}

interface Filtered<Q> {
  eq(column: 'email', value: string): Q
  neq(column: 'email', value: string): Q
  isNull(column: 'email'): Q
}

/** Changes that were sent but never answered, by row. If one turns out to be stored, it is this page's own. */
const unanswered = new Map<string, object[]>()

const NEWER = 'בינתיים נשמרה כאן גרסה חדשה יותר. בדוק אותה ונסה שוב.'

/**
 * Updates the row that `key` names (a trainee's day, a product), but only the columns in `change`. Returns no rows if the
 * row rules refuse the change, or if no row has these values any more.
 */
export async function storeRow<T extends Stamped>(
  table: T,
  key: Partial<Row<T>>,
  change: Partial<Row<T>>,
  {
    follows,
    ifNew,
    also = [],
    unless = {},
    pressed = Date.now(),
    newer,
    id = JSON.stringify([table, key]),
  }: SaveOptions<T> = {},
): Promise<Answer<Row<T>[]>> {
  const lost = unanswered.get(id) ?? []
  const valuesIn = (row: object | null | undefined, names: object) =>
    Object.fromEntries(Object.keys(names).map((name) => [name, row?.[name as keyof typeof row] ?? null]))
  // A value that was changed back after a lost answer is no longer a change to the form, but it may be one to the row.
  const sent: object = { ...(follows && valuesIn(follows, Object.assign({}, ...lost))), ...change }
  // A form has nothing left to change when another device has just stored the same values.
  if (follows && !Object.keys(sent).length && !also.length) return { data: [follows as Row<T>], error: null }

  // Typed as `clients` for simplicity: the only column named here is `updated_at`, which all these tables have.
  const rows = sb.from(table as 'clients')
  const having = Object.entries(key) as ['email', string | null][]
  const excluded = Object.entries(unless) as ['email', string][]
  const meant = <Q extends Filtered<Q>>(query: Q): Q => {
    const found = having.reduce(
      (of, [name, value]) => (value === null ? of.isNull(name) : of.eq(name, value)),
      query,
    )
    return excluded.reduce((of, [name, value]) => of.neq(name, value), found)
  }
  const store = async (version: string | null) => {
    const save = (
      ifNew
        ? rows.upsert({ ...key, ...ifNew, ...sent } as NewRow<'clients'>, Object.keys(key) as 'email'[])
        : meant(rows.update(Object.keys(sent).length ? sent : key))
    )
      .unlessNewer({ version, changes: Object.keys(sent), pressed: serverTime(pressed) })
      .returning()
    return (also.length ? await together([save, ...also], id) : await save) as Answer<Row<T>[]>
  }

  let answer = await store(follows?.updated_at ?? null)
  if (refusal(answer, '') === '') {
    const { data: now } = (await meant(rows.select()).maybeOne()) as Answer<Row<T> | null>
    const isAfterPress = (time: string | null) => Date.parse(time!) >= Date.parse(serverTime(pressed))
    if (!now || now.updated_at === follows?.updated_at || !isAfterPress(now.updated_at)) return answer
    // The press still counts if only other columns have changed since, or if this page itself has changed these.
    const isKnown = [{}, ...lost].some((old) => hasValues(now, valuesIn({ ...follows, ...old }, sent)))
    if (!isKnown) {
      newer?.(now)
      return { data: null, error: { code: '', message: NEWER, status: 409 } }
    }
    answer = await store(now.updated_at)
  }
  if (answer.error && isTemporary(answer.error)) unanswered.set(id, [...lost, sent])
  else unanswered.delete(id)
  return answer
}

/** Makes the save and the further changes in one transaction. Returns the answer to the save. */
async function together(changes: readonly Change[], id: string) {
  const { data, error } = await once(changes, { name: id, again: false })
  return error ? { data: null, error } : { data: data[0], error: null }
}

/** Returns whether the row has all the values that were sent. */
export const hasValues = (row: object, sent: object): boolean =>
  Object.entries(sent).every(
    ([name, value]) => value === undefined || isSame(value, row[name as keyof typeof row]),
  )

type People = 'clients' | 'coaches'

/** Updates columns of a trainee's or a coach's row. */
export const changePerson = <T extends People>(
  table: T,
  email: string,
  change: Partial<Row<T>>,
  follows?: Written | null,
): Promise<Answer<Row<T>[]>> => storeRow(table, { email } as Partial<Row<T>>, change, { follows })
