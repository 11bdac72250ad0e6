/**
 * What the AI builds for a trainee, such as a plan or a menu. One of a kind runs for him at a time. It is marked
 * before it is paid for, so a double click pays once, and what fails is paid back before anybody reads that it was.
 */
import { changed } from '../../ui/draw.ts'
import { type Cost, deductTokens, refundTokens } from '../credits/wallet.ts'

export interface Build {
  /** For whom. */
  email: string
  /** Two of one kind never run for him at once. */
  kind: string
  /** Paid in advance; `name` is what is missing when it fails, as in "התוכנית". */
  cost?: Cost & { name: string }
}

const running = new Set<string>()
const nameOf = ({ email, kind }: Build) => `${kind} ${email}`

export const isBuilding = (build: Pick<Build, 'email' | 'kind'>): boolean => running.has(nameOf(build))

export type Built<Result> = { result: Result; error: null } | { result: null; error: string }

/**
 * Null when it did not start: one is running, or it could not be paid for, of which he has been told. `work` ends
 * with the result in hand; what is done with it afterwards can fail without a refund.
 */
export async function runBuild<Result>(
  build: Build,
  work: () => Promise<Result>,
): Promise<Built<Result> | null> {
  if (isBuilding(build)) return null
  mark(build, true)
  try {
    const charge = build.cost && (await deductTokens(build.cost))
    if (charge === null) return null
    try {
      return { result: await work(), error: null }
    } catch (failure) {
      const { message } = failure as Error
      const isPaidBack = charge && (await refundTokens(charge, build.cost!.name))
      return { result: null, error: isPaidBack ? `${message} — הטוקנים הוחזרו` : message }
    }
  } finally {
    mark(build, false)
  }
}

function mark(build: Build, isRunning: boolean): void {
  if (isRunning) running.add(nameOf(build))
  else running.delete(nameOf(build))
  changed()
}
