/**
 * Runs AI builds, such as a plan or a menu for a trainee, one of each kind per trainee at a time. A build is marked as
 * running before it is charged, so a double click pays once. A failed build is refunded before its error is shown.
 */
import type { Answer } from '../../../backend/client/client.ts'
import { changed } from '../../ui/draw.ts'
import {
  type BuiltName,
  type Charge,
  type Cost,
  deductTokens,
  isStoredAfterAll,
  type Refund,
  refundTokens,
} from '../credits/wallet.ts'
import { AiRefusal } from './ask-ai.ts'

export interface Build {
  /** Email address of the trainee whom the build is for. */
  email: string
  /** Only one build of each kind runs per trainee. */
  kind: string
  /** Charged in advance. `name` is what the build creates, for messages about a failure. */
  cost?: Cost & { name: BuiltName }
  /** Data that the build can't do without. Nothing is charged before it has loaded. */
  needs?: PromiseLike<Answer<unknown>>
}

type Name = Pick<Build, 'email' | 'kind'>

/** Progress text of each running build. Kept here because the trainee's card may be closed and reopened during one. */
const running = new Map<string, string>()
const nameOf = ({ email, kind }: Name) => `${kind} ${email}`

/** The price as text. Empty for free builds. */
export const priceOf = ({ cost }: Build): string => (cost ? `${cost.amount} טוקנים` : '')

export const isBuilding = (build: Name): boolean => running.has(nameOf(build))

/** Whether any build is running. Closing the page would lose its result. */
export const hasRunningBuilds = (): boolean => running.size > 0

/** Text that tells the user how far a running build is. */
export const progressOf = (build: Name): string | undefined => running.get(nameOf(build))

/**
 * Builds the result; `say` shows its progress. `charge` is the payment, missing for free builds. Save it together with
 * the result, or close it if the user gives the result up.
 */
export type Work<Result> = (say: (how: string) => void, charge?: Charge) => Promise<Result>

export type Built<Result> =
  | { result: Result; error: null }
  /**
   * `error` is the full message. Callers with their own wording use `why`, the reason, and `credits`, the refund.
   * `isFinal`: trying again would not help.
   */
  | { result: null; error: string; why: string; credits: Refund | null; isFinal: boolean }

/**
 * Charges for a build and runs it. Returns null if it didn't start: one is running already, or it could not be paid for,
 * which the user has been told. Only failures inside `work` are refunded, not what the caller does with the result. If
 * the page is closed before the charge is, the credits are refunded later.
 */
export async function runBuild<Result>(build: Build, work: Work<Result>): Promise<Built<Result> | null> {
  if (isBuilding(build)) return null
  setProgress(build, '')
  try {
    const { error } = (await build.needs) ?? {}
    if (error) {
      const why = `המאגר לא נטען, ולא חויבת. ${error.message}`
      return { result: null, error: why, why, credits: null, isFinal: false }
    }
    const charge = build.cost && (await deductTokens(build.cost, nameOf(build)))
    if (charge === null) return null
    try {
      return { result: await work((how) => setProgress(build, how), charge), error: null }
    } catch (failure) {
      const { name } = build.cost ?? {}
      const credits = charge && name ? await refundTokens(charge, name) : null
      const why = credits === 'stored' ? isStoredAfterAll(name!) : (failure as Error).message
      return {
        result: null,
        error: credits === 'back' ? `${why.replace(/\.$/, '')} — הטוקנים הוחזרו` : why,
        why,
        credits,
        isFinal: failure instanceof AiRefusal,
      }
    }
  } finally {
    running.delete(nameOf(build))
    changed()
  }
}

function setProgress(build: Build, how: string): void {
  running.set(nameOf(build), how)
  changed()
}
