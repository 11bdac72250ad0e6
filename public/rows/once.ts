/**
 * Stores what a press changes, and stores it only once. An answer can get lost after the changes were stored. So before
 * the next press of the same kind, the page asks what became of the last one. If that was stored, the person learns it,
 * and nothing is stored a second time. If not, the server closes its key, and a request that is still on its way stores
 * nothing. Features say only what to store.
 */
import type { Answer, Change, DataOfAll, Failure } from '../../backend/client/client.ts'
import { counted } from '../../domain/numbers.ts'
import { sb } from '../backend.ts'
import { ask } from '../ui/ask.ts'
import { isByRules, isUnanswered } from './answers.ts'
import { lastRead, reloadShown } from './reading.ts'

/** In ms. A request that fails later has timed out, and nobody should wait that long again. */
const SOON = 5000

/** In seconds. A press that comes later is hardly meant to repeat the one that got no answer. */
const RETRIED_WITHIN = 120

/** The last press of each kind for each person, if it got no answer. */
const unanswered = new Map<string, Press>()

interface Press {
  entry: string
  content: string
  /** The sheet in which the button was pressed. */
  sheet: Element | undefined
}

const topSheet = (): Element | undefined =>
  [...(globalThis.document?.querySelectorAll('dialog.sheet[open]') ?? [])].at(-1)

type Changes = Change | readonly Change[]

export interface PressOptions {
  /** Names the press, if its changes look like those of other presses: two messages, two builds of a plan. */
  name?: string
  /**
   * What happens if the same is stored already, perhaps by another device. By default, the page asks whether to store it
   * again. A text is shown instead of the question. False: nobody means the same press twice, so a repeated one only gets
   * the first answer. Such a press needs a name, and the caller says when the screen shows what it stored (`isShownNow`).
   */
  again?: false | string
}

/** Makes one change. If it affects no row, it is refused. */
export function once<Data>(
  change: Change & PromiseLike<Answer<Data>>,
  options?: PressOptions,
): Promise<Answer<Data>>
/** Makes several changes in one transaction. */
export function once<const All extends readonly Change[]>(
  changes: All,
  options?: PressOptions,
): Promise<Answer<DataOfAll<All>>>
export async function once(
  changes: Changes,
  { name: kind = kindOf(changes), again }: PressOptions = {},
): Promise<Answer<unknown>> {
  const anyway = () => once(changes as Change[], { name: kind, again: false })
  const { data: last, error } = await settle(kind)
  if (error) return { data: null, error }
  const press = { entry: newRequestKey(), content: contentOf(changes), sheet: topSheet() }
  const answerIn = ({ answer }: Stored) => (Array.isArray(changes) ? answer : answer[0])
  const stored = last && { data: answerIn(last), error: null }
  const isSame = last?.content === press.content
  if (stored) {
    // Another sheet, or the same screen some minutes later, may show what was stored.
    const isElsewhere = last.sheet !== press.sheet || last.ago > RETRIED_WITHIN
    const isShown = isElsewhere && lastRead > Date.now() - last.ago * 1000
    if (isSame && !isShown) return stored
    if (addsSomething(changes)) {
      if (isShown && again === undefined && (await isWantedToo(ANOTHER))) return anyway()
      return isSame ? stored : failedBy(stored.data, STORED_BEFORE)
    }
  }
  const send = () => sendWith(press.entry, changes, again === false ? undefined : sumIn(changes))
  const started = Date.now()
  let answer = await send()
  if (isUnanswered(answer) && Date.now() - started < SOON) answer = await send()
  if (isUnanswered(answer)) unanswered.set(kind, press)
  const other = answer.error?.stored as Stored | undefined
  if (other && again) return failedBy(answerIn(other), again)
  if (other) {
    const ago = counted(Math.max(1, Math.round(other.ago / 60)), 'דקה', 'דקות')
    if (await isWantedToo(`סכום זהה נרשם לפני ${ago}.\nלרשום אותו שוב?`)) return anyway()
    return failedBy(answerIn(other), 'הסכום כבר רשום, ולא נרשם שוב.')
  }
  // The last press has already deleted the row, or moved it on.
  return stored && isSame && answer.error && isByRules(answer.error) ? stored : answer
}

/** What a press has stored, although its answer got lost. */
interface Stored extends Press {
  answer: unknown[]
  /** How many seconds ago. */
  ago: number
}

/** Asks what became of the last press, if it got no answer. If it was not stored, the server closes its key. */
async function settle(kind: string): Promise<Answer<Stored | null>> {
  const last = unanswered.get(kind)
  if (!last) return { data: null, error: null }
  const { data, error } = await sb.rpc('settle_press', { p_entry: last.entry })
  if (error) return { data: null, error }
  unanswered.delete(kind)
  return { data: data ? { ...(data as Stored), ...last } : null, error: null }
}

/** Asks whether to store the same once more. */
const isWantedToo = (question: string): Promise<boolean> =>
  ask(question, { yes: 'כן, שמור', no: 'לא, זה הכול', danger: true })

const ANOTHER = 'הלחיצה הקודמת כבר נשמרה.\nהתשובה עליה לא הגיעה. לשמור גם את מה שביקשת עכשיו?'
const STORED_BEFORE =
  'הלחיצה הקודמת נשמרה, אף שהתשובה לא הגיעה. הפרטים החדשים לא נשמרו. בדוק מה נשמר, ולחץ שוב רק אם צריך עוד.'

function failedBy(stored: unknown, message: string): { data: null; error: Failure } {
  reloadShown()
  return { data: null, error: { code: 'stored_before', status: 409, message, stored } }
}

/** Returns what an earlier press has stored, if this one failed for that reason. */
export const storedBefore = <Data>({ error }: Answer<Data>): Data | undefined =>
  error?.stored as Data | undefined

/** Call when the screen shows what the last press of this name has stored: the next one is a new press. */
export const isShownNow = (name: string): unknown => unanswered.delete(name)

/**
 * For background work, which sends the same changes until it gets an answer (`untilAnswered`). The returned function sends
 * them; they are stored only once.
 */
export function repeatable<Data>(change: Change & PromiseLike<Answer<Data>>): () => Promise<Answer<Data>> {
  const entry = newRequestKey()
  return () => sendWith(entry, change) as Promise<Answer<Data>>
}

async function sendWith(entry: string, changes: Changes, sum?: string): Promise<Answer<unknown>> {
  if (Array.isArray(changes)) return sb.transaction(changes, entry, sum)
  const { data, error } = await sb.transaction([changes as Change], entry, sum)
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

/** What is to be stored, without the version that it follows. */
const contentOf = (changes: Changes): string =>
  JSON.stringify(changes, (name, value) => (name === 'follows' ? undefined : value))

const sentIn = (changes: Changes): Sent[] => [changes].flat().map((one) => one.toJSON() as Sent)

/** The columns and arguments that say whom or what a change is for. */
const WHOM = ['client_email', 'referred_email', 'p_client', 'p_coach', 'p_deputy', 'p_id', 'p_order']

/**
 * Those that add money, or what somebody pays for, to what is stored. Stored twice, it counts twice, and nobody notices. Not
 * here: what replaces a value (`p_balance`, `price`), because the second time changes nothing; what the server refuses the
 * second time (`p_packs`, `p_paid_now`); and what people count one by one (`p_sessions`).
 */
const SUMS = [
  'amount',
  'plan_price',
  'tokens',
  'p_amount',
  'p_hours',
  'p_package',
  'p_paid',
  'p_part',
  'p_renew',
  'p_tokens',
]

/** Those that say what a sum is for. The same sum for something else is other money. */
const PURPOSES = ['category', 'for_months', 'plan_months', 'p_charge_as', 'p_for_months']

/** Returns the values of these columns and arguments. The first change tells. */
function valuesIn(changes: Changes, names: readonly string[]): unknown[] {
  const { rows, args } = sentIn(changes)[0]!
  const sent = { ...[rows].flat()[0], ...args } as Record<string, unknown>
  return names.map((name) => sent[name])
}

/** Says what a press does, and for whom or to what. */
function kindOf(changes: Changes): string {
  const { table, action, procedure, where } = sentIn(changes)[0]!
  return JSON.stringify([table, action, procedure, where, ...valuesIn(changes, WHOM)])
}

/** Identifies the money that a press stores, in the same way on every device. */
function sumIn(changes: Changes): string | undefined {
  const sum = valuesIn(changes, SUMS).find(Boolean)
  return sum ? requestKeyFor(JSON.stringify([kindOf(changes), sum, valuesIn(changes, PURPOSES)])) : undefined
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
