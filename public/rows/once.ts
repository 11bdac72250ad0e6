/**
 * Stores what a press changes, and stores it only once. An answer can get lost after the changes were stored. So before
 * the next press of the same kind, the page asks what became of the last one. If that was stored, the person learns it,
 * and nothing is stored a second time. If not, the server closes its key, and a request that is still on its way stores
 * nothing. Features say only what to store.
 */
import type { Answer, Change, DataOfAll, Failure } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { ask } from '../ui/ask.ts'
import { isUnanswered } from './answers.ts'
import { lastRead, reloadShown } from './reading.ts'

/** In ms. A request that fails later has timed out, and nobody should wait that long again. */
const SOON = 5000

/** The last press of each kind for each person, if it got no answer. */
const unanswered = new Map<string, { entry: string; content: string }>()

/** Changes, or a function that returns them. `isKnown` is false if the screen doesn't show what the last press stored. */
type Given<Changes> = Changes | ((isKnown: boolean) => Changes)
type Changes = Change | readonly Change[]

/**
 * Makes one change, or a list of changes in one transaction. A change that affects no row is refused.
 *
 * An unchanged press after a lost answer gets that answer. One with other content fails if the first was stored, because it
 * would add a second row; `storedBefore` returns what is stored. For changes that only correct something, pass a function:
 * they are always made. `about` names what is changed, if the changes themselves don't. The caller then also says when the
 * screen shows what was stored (`isShownNow`).
 */
export function once<Data>(
  change: Given<Change & PromiseLike<Answer<Data>>>,
  about?: string,
): Promise<Answer<Data>>
export function once<const All extends readonly Change[]>(
  changes: Given<All>,
  about?: string,
): Promise<Answer<DataOfAll<All>>>
export async function once(given: Given<Changes>, about?: string): Promise<Answer<unknown>> {
  let changes = typeof given === 'function' ? given(true) : given
  const kind = about ?? kindOf(changes)
  const last = unanswered.get(kind)
  if (last) {
    const { data, error } = await sb.rpc('settle_press', { p_entry: last.entry })
    if (error) return { data: null, error }
    unanswered.delete(kind)
    const before = data as { answer: unknown[]; ago: number } | null
    if (before) {
      const stored = Array.isArray(changes) ? before.answer : before.answer[0]
      const isSame = last.content === JSON.stringify(changes)
      const isShown = lastRead > Date.now() - before.ago * 1000
      if (typeof given === 'function') changes = given(false)
      else if (isSame && (about || !isShown)) return { data: stored, error: null }
      else if (addsSomething(changes)) {
        if (!isSame) return failedBy(stored)
        if (!(await ask(AGAIN, { yes: 'שמור שוב', no: 'לא, זה הכול', danger: true })))
          return { data: stored, error: null }
      }
    }
  }
  const press = { entry: newRequestKey(), content: JSON.stringify(changes) }
  const started = Date.now()
  const send = () => sendWith(press.entry, changes)
  let answer = await send()
  if (isUnanswered(answer) && Date.now() - started < SOON) answer = await send()
  if (isUnanswered(answer)) unanswered.set(kind, press)
  return answer
}

const AGAIN = 'זה כבר נשמר.\nהתשובה ללחיצה הקודמת לא הגיעה, אבל היא נשמרה. לשמור את אותו הדבר פעם נוספת?'
const STORED_BEFORE =
  'הלחיצה הקודמת נשמרה, אף שהתשובה לא הגיעה. הפרטים החדשים לא נשמרו. בדוק מה נשמר, ולחץ שוב רק אם צריך עוד.'

function failedBy<Data>(stored: Data): { data: null; error: Failure & { stored: Data } } {
  reloadShown()
  return { data: null, error: { code: 'stored_before', status: 409, message: STORED_BEFORE, stored } }
}

/** Returns what an earlier press has stored, if this one failed for that reason. */
export const storedBefore = <Data>({ error }: Answer<Data>): Data | undefined =>
  (error as { stored?: Data } | null)?.stored

/** Call when the screen shows what the last press `about` something has stored: the next one is a new press. */
export const isShownNow = (about: string): unknown => unanswered.delete(about)

/**
 * For background work, which sends the same changes until it gets an answer (`untilAnswered`). The returned function sends
 * them; they are stored only once.
 */
export function repeatable<Data>(change: Change & PromiseLike<Answer<Data>>): () => Promise<Answer<Data>> {
  const entry = newRequestKey()
  return () => sendWith(entry, change) as Promise<Answer<Data>>
}

async function sendWith(entry: string, changes: Changes): Promise<Answer<unknown>> {
  if (Array.isArray(changes)) return sb.transaction(changes, entry)
  const { data, error } = await sb.transaction([changes as Change], entry)
  return error ? { data: null, error } : { data: data[0], error: null }
}

interface Sent {
  table?: string
  action?: string
  rows?: object | object[]
  procedure?: string
  args?: object
  where?: unknown
}

const sentIn = (changes: Changes): Sent[] => [changes].flat().map((one) => one.toJSON() as Sent)

/** The columns and arguments that say whom or what a change is for. */
const WHOM = ['client_email', 'p_client', 'p_coach', 'p_deputy', 'p_id', 'p_order']

/** Says what a press does, and for whom or to what. The first change tells. */
function kindOf(changes: Changes): string {
  const { table, action, procedure, where, rows, args } = sentIn(changes)[0]!
  const sent = { ...[rows].flat()[0], ...args } as Record<string, unknown>
  return JSON.stringify([table, action, procedure, where, ...WHOM.map((name) => sent[name])])
}

/** False if the changes only set values or delete rows: then the last press counts, and none adds to another. */
const addsSomething = (changes: Changes): boolean =>
  sentIn(changes).some(({ action }) => !['update', 'upsert', 'delete'].includes(action!))

/** Returns a random UUID. `crypto.randomUUID` is missing on pages without HTTPS. */
export function newRequestKey(): string {
  const digits = [...crypto.getRandomValues(new Uint8Array(16))].map((byte) =>
    byte.toString(16).padStart(2, '0'),
  )
  return inGroups(digits.join(''))
}

/** Returns the same key for the same `about` on every device, so that two devices writing at once store one row. */
export function requestKeyFor(about: string): string {
  const sum = (seed: number) =>
    [...about].reduce((sum, letter) => Math.imul(sum ^ letter.codePointAt(0)!, 0x01000193), seed) >>> 0
  const digits = [0x811c9dc5, 0x2f0b4c47, 0x9e3779b9, 0x1b873593]
    .map((seed) => sum(seed).toString(16).padStart(8, '0'))
    .join('')
  return inGroups(digits)
}

const inGroups = (digits: string): string => digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')

/** Earlier names of `once`, for code that is being rewritten. */
export const sendOnce = () => once
export const sendOnceFor = () => () => once
export const storeOnce = once
