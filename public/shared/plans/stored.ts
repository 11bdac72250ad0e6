/**
 * Reads and saves a trainee's training plan or menu without overwriting changes made elsewhere. A plan is stored as a
 * whole, and may be open in several places: on the coach's computer and phone, with a deputy, with the trainee. So each
 * save names the version it started from. If another version was stored since, the user chooses which one stays.
 */
import { type Answer, type Failure, NOT_ALLOWED, type Tables } from '../../../backend/client/client.ts'
import { mergedAvoided } from '../../../domain/nutrition/avoided-list.ts'
import { sb } from '../../backend.ts'
import { isTemporary, isThereAlready } from '../../rows/answers.ts'
import { hasValues } from '../../rows/latest.ts'
import { choose } from '../../ui/ask.ts'
import { toast } from '../../ui/toast.ts'

const kinds = {
  training_plans: { kind: 'training', changed: (whose: string) => `תוכנית האימונים${whose} השתנתה בינתיים` },
  nutrition_plans: { kind: 'nutrition', changed: (whose: string) => `התפריט${whose} השתנה בינתיים` },
}

type Table = keyof typeof kinds
type Row<T extends Table> = Tables[T]['row']

export type Saved<T extends Table> =
  /**
   * `replaced`: another version, which the user has just chosen to replace. Its `avoid` is the list that is stored now: it
   * has the changes of both.
   */
  | { how: 'saved'; replaced?: Row<T> }
  /** Only the editor has the changes. `error` is missing if the row rules refused the save. */
  | { how: 'failed'; error?: Failure }
  /** The user chose the stored version: the editor must show it. */
  | { how: 'theirs'; stored: Row<T> }
  /** The user closed the question: nothing was stored, and the next save asks again. */
  | { how: 'undecided' }

/** Says why a plan or menu was not stored. `what` begins the message. */
export const notSaved = (error?: Failure, what = 'שגיאה בשמירה'): string =>
  `${what}: ${error?.message ?? NOT_ALLOWED}`

/** Tells the user how a save ended. In the other two cases they have just answered a question about it. */
export function tellSaved(saved: Saved<Table>, done: string): void {
  if (saved.how === 'saved') toast(done)
  if (saved.how === 'failed') toast(notSaved(saved.error), 'err')
}

/** The stored plan behind an open editor. Each opening of an editor needs its own. */
export interface StoredPlan<T extends Table> {
  whose: Whose
  /**
   * Reads the plan; null if the trainee has none. Waits for pending saves first, or it would return an outdated version.
   * Concurrent calls share one request: each answer sets the version that the next save starts from, even if its caller
   * discards it.
   */
  read(): Promise<Answer<Row<T> | null>>
  /**
   * Reads the plan without changing the version that the next save starts from. So that save still asks before it
   * overwrites anything stored since `read()`.
   */
  look(): Promise<Answer<Row<T> | null>>
  /**
   * Returns the stored plan if somebody else has changed it, for an editor that then shows it: the next save starts from
   * this version. Returns null if `isIdle` is false when the answer comes, or while the user types or has a dialog open.
   */
  newer(isIdle: () => boolean): Promise<Row<T> | null>
  /** `updated_at` of the version that the editor started from. Null if there was none. */
  seen(): string | null
  /**
   * Saves run one at a time: if two ran at once, the older one could arrive last and win. `targets`: columns of the
   * trainee's row that follow from a new menu, stored in the same transaction.
   */
  save(
    values: Omit<Partial<Row<T>>, 'client_email' | 'updated_at'>,
    targets?: Partial<Tables['clients']['row']>,
  ): Promise<Saved<T>>
}

/** What the editors of plans and menus need from the page that they are on. */
export interface EditorPage<T extends Table> {
  /** Reads and saves the trainee's row. */
  document: StoredPlan<T>
  /** False once the trainee's card was closed, even if it is open again. */
  isOpen(): boolean
  /** Trainees edit their own: texts speak to them, and menus have no archive and can't be copied to others. */
  isOwn?: true
  /** Whether the user may make changes. Without that permission, no controls are shown. */
  mayEdit(): boolean
  /** Like `mayEdit`, but tells the user if not. For presses on a button. */
  requireEdit(): boolean
}

/** The last save for each table and trainee. The next one waits for it. */
const writes = new Map<string, Promise<unknown>>()

interface Whose {
  /** Read for each request: it changes when somebody corrects the address while the plan is open. */
  readonly email: string
  /** The trainee's name, for the question which version stays: the coach may have left the trainee's card by then. */
  name?: string
  /** The trainee has no coach and saves their own plan. */
  isOwn?: boolean
}

export function storedPlan<T extends Table>(table: T, whose: Whose): StoredPlan<T> {
  const { name, isOwn } = whose
  // Both tables have these columns, and nothing here asks for others.
  const rows = sb.from(table as 'training_plans')
  const key = `${table} ${whose.email}`
  /** The version that the next save starts from. */
  let seen: Version | null = null
  /** Saves that got no answer. They may have been stored. `avoid` is the list that the editor shows. */
  let unanswered: { sent: object; avoid?: string[] }[] = []

  /** Asks again if the address changed during the request: under the old one the answer is empty. */
  async function look(): Promise<Answer<Row<'training_plans'> | null>> {
    const { email } = whose
    const answer = await rows.select().eq('client_email', email).maybeOne()
    return email === whose.email ? answer : look()
  }

  async function write(values: object, targets?: object): Promise<Answer<{ updated_at: string }[]>> {
    const { email } = whose
    if (targets) {
      const menu = { p_menu: values, p_targets: targets, p_seen: seen?.updated_at, p_is_own: isOwn }
      const { data, error } = await sb.rpc('save_menu', { p_email: email, ...menu })
      return error ? { data: null, error } : { data: data ? [{ updated_at: data }] : [], error: null }
    }
    if (isOwn) return writeOwn(values)
    if (seen) {
      const version = rows.update(values).eq('client_email', email).eq('updated_at', seen.updated_at)
      return version.returning('updated_at')
    }
    const answer = await rows.insert({ client_email: email, ...values }).returning('updated_at')
    return isThereAlready(answer.error) ? { data: [], error: null } : answer // someone else has stored the first plan
  }

  async function writeOwn({ plan, charges, day_targets, avoid }: Partial<Row<'nutrition_plans'>>) {
    const { kind } = kinds[table]
    const answer = await sb.rpc('save_own_plan', {
      p_kind: kind,
      p_plan: plan,
      p_seen: seen?.updated_at ?? '-infinity',
      p_charges: charges,
      p_day_targets: day_targets === null ? {} : day_targets,
      p_avoid: avoid,
    })
    if (answer.error) return answer
    return answer.data ? rows.select('updated_at').eq('client_email', whose.email) : { data: [], error: null }
  }

  /** `avoid` is the list that the editor shows, if it has changed, and `before` the one that it was made from. */
  async function save(
    values: Menu,
    targets?: object,
    avoid = values.avoid,
    before = seen?.avoid,
  ): Promise<Saved<T>> {
    const { data, error } = await write(values, targets)
    if (error) {
      if (isTemporary(error)) unanswered.push({ sent: values, avoid: avoid ?? before })
      return { how: 'failed', error }
    }
    if (data[0]) {
      seen = { avoid: values.avoid ?? seen?.avoid, ...data[0] }
      unanswered = []
      return { how: 'saved' }
    }
    const now = await look()
    if (now.error) return { how: 'failed', error: now.error }
    const stored: Version | null = now.data
    if (stored && stored.updated_at === seen?.updated_at) return { how: 'failed' }
    // Saving one's own plan creates a missing row, so there is no conflict to solve by saving again.
    if (!stored && isOwn) return { how: 'failed' }
    const ours = stored && unanswered.find(({ sent }) => hasValues(stored, sent))
    const answer =
      stored && !ours ? await whichStays(kinds[table].changed(name ? ` של ${name}` : '')) : 'mine'
    if (!answer) return { how: 'undecided' }
    const startedFrom = seen
    seen = stored
    const theirs = stored as unknown as Row<T>
    if (answer === 'theirs') return { how: 'theirs', stored: theirs }
    if (!stored) return save(values, targets)
    // The question is about the meals. An allergy that was added on either side stays.
    const merged = avoid && { avoid: mergedAvoided(avoid, stored.avoid, ours ? ours.avoid : before) }
    const saved = await save({ ...values, ...merged }, targets, avoid, before)
    if (saved.how === 'saved') return { replaced: { ...theirs, ...merged }, ...saved }
    // The editor doesn't know that version yet, so the next save must find it again.
    if (saved.how !== 'theirs') seen = startedFrom
    return saved
  }

  async function read(): Promise<Answer<Row<T> | null>> {
    await writes.get(key)
    const answer = await look()
    if (!answer.error) seen = answer.data
    return answer as Answer<Row<T> | null>
  }
  let reading: ReturnType<typeof read> | null = null

  return {
    whose,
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
    async newer(isIdle) {
      const saved = writes.get(key)
      await saved
      const before = seen
      const mayTake = () => writes.get(key) === saved && seen === before && isIdle() && !isInUse()
      // The whole row can be large, because it includes the archive.
      const version = await rows.select('updated_at').eq('client_email', whose.email).maybeOne()
      if (!version.data || version.data.updated_at === seen?.updated_at || !mayTake()) return null
      const { data } = await look()
      if (!data || !mayTake()) return null
      seen = data
      return data as unknown as Row<T>
    },
    seen: () => seen?.updated_at ?? null,
    save(values, targets) {
      const saving = (writes.get(key) ?? Promise.resolve()).then(() => save(values, targets))
      writes.set(key, saving)
      return saving
    },
  }
}

/** Whether a field has the focus or a dialog is open. Both may hold parts of the plan that is shown. */
const isInUse = (): boolean =>
  !!document.querySelector('dialog[open], input:focus, textarea:focus, select:focus')

type Menu = Partial<Row<'nutrition_plans'>>
type Version = Pick<Menu, 'avoid'> & { updated_at: string }

const whichStays = (changed: string) =>
  choose(
    `${changed}\nמישהו שמר גרסה אחרת אחרי שפתחת אותה כאן. איזו מהן תישאר?`,
    [
      ['theirs', 'פתח את השמורה'],
      ['mine', 'שמור את שלי'],
    ] as const,
    { unexpected: true }, // menus save themselves
  )
