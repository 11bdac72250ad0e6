/**
 * What the AI builds for a trainee, such as a plan or a menu. One of a kind runs for each trainee at a time. It is
 * marked before it is paid for, so a double click pays once, and what fails is paid back before anybody reads of it.
 */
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

export interface Build {
  /** Of the trainee for whom. */
  email: string
  /** Two of one kind never run for one trainee at once. */
  kind: string
  /** Paid in advance; `name` is what the person misses when it fails. */
  cost?: Cost & { name: BuiltName }
}

type Name = Pick<Build, 'email' | 'kind'>

/** What runs, and how it goes: the trainee's card may be closed meanwhile, and opened anew. */
const running = new Map<string, string>()
const nameOf = ({ email, kind }: Name) => `${kind} ${email}`

/** In words; empty where nobody pays. */
export const priceOf = ({ cost }: Build): string => (cost ? `${cost.amount} טוקנים` : '')

export const isBuilding = (build: Name): boolean => running.has(nameOf(build))

/** Something was paid for that is lost when the page ends. */
export const runsBuilds = (): boolean => running.size > 0

/** In words, for whoever waits for it. */
export const progressOf = (build: Name): string | undefined => running.get(nameOf(build))

/** `charge`: what was paid; missing where nobody pays. It goes with what is stored, or is closed where that is given up. */
export type Work<Result> = (say: (how: string) => void, charge?: Charge) => Promise<Result>

export type Built<Result> =
  | { result: Result; error: null }
  /** `error` in whole words; for who has his own, why it failed and what became of the credits. */
  | { result: null; error: string; why: string; credits: Refund | null }

/**
 * Null when it did not start: one is running, or it could not be paid for, and whoever pays has been told. `work` ends
 * with the result in hand; what is done with it afterwards can fail without a refund. Of a page that ends before its
 * charge is closed the credits come back.
 */
export async function runBuild<Result>(build: Build, work: Work<Result>): Promise<Built<Result> | null> {
  if (isBuilding(build)) return null
  say(build, '')
  try {
    const charge = build.cost && (await deductTokens(build.cost, nameOf(build)))
    if (charge === null) return null
    try {
      return { result: await work((how) => say(build, how), charge), error: null }
    } catch (failure) {
      const { name } = build.cost ?? {}
      const credits = charge && name ? await refundTokens(charge, name) : null
      const why = credits === 'stored' ? isStoredAfterAll(name!) : (failure as Error).message
      return {
        result: null,
        error: credits === 'back' ? `${why.replace(/\.$/, '')} — הטוקנים הוחזרו` : why,
        why,
        credits,
      }
    }
  } finally {
    running.delete(nameOf(build))
    changed()
  }
}

function say(build: Build, how: string): void {
  running.set(nameOf(build), how)
  changed()
}
