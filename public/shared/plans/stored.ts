/**
 * A trainee's training plan and his menu are written whole, and may be open in several places: on his coach's
 * desk and phone, with a deputy whose proposal is approved, with himself. So a save tells which state it began
 * with. Where another one was stored meanwhile, whoever saves decides which of the two stays.
 */
import type { Answer, Failure, Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { isThereAlready } from '../../rows/answers.ts'
import { holds } from '../../rows/latest.ts'
import { isPassing } from '../../rows/once.ts'
import { choose } from '../../ui/ask.ts'

const kinds = {
  training_plans: { kind: 'training', changed: (whose: string) => `תוכנית האימונים${whose} השתנתה בינתיים` },
  nutrition_plans: { kind: 'nutrition', changed: (whose: string) => `התפריט${whose} השתנה בינתיים` },
}

type Table = keyof typeof kinds
type Row<T extends Table> = Tables[T]['row']

export type Saved<T extends Table> =
  | { how: 'saved' }
  /** Nobody has it but the editor. `error` is missing where the row rules refused. */
  | { how: 'failed'; error?: Failure }
  /** The other state stays: the editor takes it over. */
  | { how: 'theirs'; stored: Row<T> }
  /** The question was closed: nothing is stored, and the next save asks again. */
  | { how: 'undecided' }

/** What one opening of an editor works on. */
export interface StoredPlan<T extends Table> {
  /**
   * Null: the trainee has none yet. Waits for what is still being written for him, or it would come back as it was.
   * Whoever asks meanwhile gets the same answer: another one, thrown away, would count as the state a save began with.
   */
  read(): Promise<Answer<Row<T> | null>>
  /** As it stands now. A save still asks before it goes over what was stored since it was read. */
  look(): Promise<Answer<Row<T> | null>>
  /** When the state that the editor knows was written. Null: there was none. */
  seen(): string | null
  /** One after the other: of two on the way, the older could arrive last and stay. */
  save(values: Omit<Partial<Row<T>>, 'client_email' | 'updated_at'>): Promise<Saved<T>>
}

/** Each waits for the one before it, by table and trainee. */
const writes = new Map<string, Promise<unknown>>()

interface Whose {
  email: string
  /** The trainee's, named in the question: his card may have been left meanwhile. */
  name?: string
  /** The trainee saves for himself, without a coach. */
  isOwn?: boolean
}

export function storedPlan<T extends Table>(table: T, { email, name, isOwn }: Whose): StoredPlan<T> {
  // Both tables have these columns, and nothing here asks for others.
  const rows = sb.from(table as 'training_plans')
  const key = `${table} ${email}`
  /** When the state that the editor knows was written. Null: there was none. */
  let seen: string | null = null
  /** What was sent since, and may have been stored: no answer came. */
  let unanswered: object[] = []

  const look = () => rows.select().eq('client_email', email).maybeOne()

  async function write(values: object): Promise<Answer<{ updated_at: string }[]>> {
    if (isOwn) return writeOwn(values as { plan: unknown; charges?: number[] })
    if (seen)
      return rows.update(values).eq('client_email', email).eq('updated_at', seen).returning('updated_at')
    const answer = await rows.insert({ client_email: email, ...values }).returning('updated_at')
    return isThereAlready(answer.error) ? { data: [], error: null } : answer // somebody else stored a first one meanwhile
  }

  async function writeOwn({ plan, charges }: { plan: unknown; charges?: number[] }) {
    const { kind } = kinds[table]
    const answer = await sb.rpc('save_own_plan', {
      p_kind: kind,
      p_plan: plan,
      p_seen: seen ?? '-infinity',
      p_charges: charges,
    })
    if (answer.error) return answer
    return answer.data ? rows.select('updated_at').eq('client_email', email) : { data: [], error: null }
  }

  async function save(values: object): Promise<Saved<T>> {
    const { data, error } = await write(values)
    if (error) {
      if (isPassing(error)) unanswered.push(values)
      return { how: 'failed', error }
    }
    if (data[0]) {
      seen = data[0].updated_at
      unanswered = []
      return { how: 'saved' }
    }
    const now = await look()
    if (now.error) return { how: 'failed', error: now.error }
    const stored = now.data
    if (stored && stored.updated_at === seen) return { how: 'failed' }
    const isOurs = stored && unanswered.some((sent) => holds(stored, sent))
    const answer =
      stored && !isOurs ? await whichStays(kinds[table].changed(name ? ` של ${name}` : '')) : 'mine'
    if (!answer) return { how: 'undecided' }
    seen = stored?.updated_at ?? null
    return answer === 'mine' ? save(values) : { how: 'theirs', stored: stored as unknown as Row<T> }
  }

  async function read(): Promise<Answer<Row<T> | null>> {
    await writes.get(key)
    const answer = await look()
    if (!answer.error) seen = answer.data?.updated_at ?? null
    return answer as Answer<Row<T> | null>
  }
  let reading: ReturnType<typeof read> | null = null

  return {
    read() {
      reading ??= read().finally(() => {
        reading = null
      })
      return reading
    },
    async look() {
      await writes.get(key)
      return (await look()) as Answer<Row<T> | null>
    },
    seen: () => seen,
    save(values) {
      const saving = (writes.get(key) ?? Promise.resolve()).then(() => save(values))
      writes.set(key, saving)
      return saving
    },
  }
}

const whichStays = (changed: string) =>
  choose(`${changed}\nמישהו שמר גרסה אחרת אחרי שפתחת אותה כאן. איזו מהן תישאר?`, [
    ['theirs', 'פתח את השמורה'],
    ['mine', 'שמור את שלי'],
  ] as const)
