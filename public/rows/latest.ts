/**
 * Late is not newer. Whoever stores a whole state tells which one it follows, by the time at which that was written. Was
 * another one stored since, then the press decides: a fresh one replaces what this page merely hadn't seen yet, one that
 * hung on its way replaces nothing that was stored after it. Of two people, or two devices, the last press stays.
 */
import type { Answer, Failure, NewRow, Tables } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { isThereAlready } from './answers.ts'
import { isPassing } from './once.ts'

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
  /** When he pressed, if that is longer ago than this call. */
  pressed?: number
  /** Told what stands when it is newer than his press. That is a failure, with words for him. */
  newer?: (now: Row<T>) => void
}

/** What was sent without an answer, by row: if it stands there in the end, nobody else was quicker. */
const unanswered = new Map<string, object[]>()

/** Presses that lie no further apart count as made at once, in milliseconds: the one that arrives last stays. */
const AT_ONCE = 1000

const NEWER = 'בינתיים נשמרה כאן גרסה חדשה יותר. בדוק אותה ונסה שוב.'

/**
 * The one row that `key` names: a person's day, a product. Only the columns in `change` are touched. No row comes back
 * where the rules refuse it.
 */
export async function storeRow<T extends Stamped>(
  table: T,
  key: Partial<Row<T>>,
  change: Partial<Row<T>>,
  { follows, first, isStill = () => true, pressed = Date.now(), newer }: Known<T>,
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

  const id = JSON.stringify([table, key])
  const { updated_at: _, ...sent } = change as Partial<Written>
  /** The same columns as this page had them in sight. */
  const seen = Object.fromEntries(
    Object.keys(sent).map((name) => [name, follows?.[name as keyof Written] ?? null]),
  )
  // Each round follows the state that it finds; where that is the one it followed already, the rules refuse the change.
  for (let state = follows?.updated_at ?? null; ; ) {
    const answer = (await write(state)) as Answer<Row<T>[]>
    const isOvertaken = isThereAlready(answer.error) || answer.data?.length === 0
    if (!isOvertaken) {
      note(id, sent, answer.error)
      return answer
    }
    const { data, error } = await withKey(rows.select()).maybeOne()
    if (error) return { data: null, error }
    const now = data && isStill(data as Row<T>) ? (data as Row<T>) : null
    if ((now?.updated_at ?? null) === state) return answer
    const isNews = now && ![seen, ...(unanswered.get(id) ?? [])].some((old) => holds(now, old))
    if (isNews) {
      const late = await isWrittenAfter(pressed, now)
      if (late.error) return late
      if (late.data) {
        newer?.(now)
        return { data: null, error: { code: '', message: NEWER, status: 409 } }
      }
    }
    state = now?.updated_at ?? null
  }
}

/** What may be stored although no answer came is remembered until one does. */
function note(id: string, sent: object, error: Failure | null): void {
  if (!error) unanswered.delete(id)
  else if (isPassing(error)) unanswered.set(id, [...(unanswered.get(id) ?? []), sent])
}

/** By the clock of the database: those of two phones may lie hours apart. */
async function isWrittenAfter(pressed: number, { updated_at }: Written): Promise<Answer<boolean>> {
  const asked = Date.now()
  if (asked - pressed < AT_ONCE) return { data: false, error: null }
  const { data: now, error } = await sb.rpc('time_now')
  if (error) return { data: null, error }
  const ago = (asked + Date.now()) / 2 - pressed
  return { data: Date.parse(updated_at!) > Date.parse(now!) - ago, error: null }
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

/** Does the row stand as it was sent? */
export const holds = (row: object, sent: object): boolean =>
  Object.entries(sent).every(
    ([name, value]) => value === undefined || isSame(value, row[name as keyof typeof row]),
  )

/** The database keeps documents in an order of its own. */
function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true
  if (!one || !other || typeof one !== 'object' || typeof other !== 'object') return false
  const keys = (of: object) => Object.keys(of).filter((key) => of[key as keyof typeof of] !== undefined)
  const names = keys(one)
  return (
    names.length === keys(other).length &&
    names.every((name) => isSame(one[name as keyof typeof one], other[name as keyof typeof other]))
  )
}
