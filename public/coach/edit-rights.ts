/**
 * Checks for every change to a trainee's data: whether this coach may make it, and whether it was stored. The first
 * check is only for convenience: the database's row rules refuse what isn't allowed.
 */
import type { Answer } from '../../backend/client/client.ts'
import { refusal, succeeded } from '../rows/answers.ts'
import { toast } from '../ui/toast.ts'
import { isDeputyFor, panel } from './state.ts'

/** Deputies may edit too: the database refuses their direct writes, and their saves become proposals instead. */
export const mayEdit = (): boolean => panel.canEdit || isDeputyFor(panel.activeEmail)

export function requireEdit(): boolean {
  if (mayEdit()) return true
  toast('מצב צפייה בלבד — אין הרשאת עריכה', 'err')
  return false
}

export const NO_ACCESS = 'אין הרשאה למתאמן הזה'

/** Whether the coach may change the trainee's own row. Deputies may not: they only propose plans and menus. */
export const mayChange = (email: string): boolean => panel.canEdit && !isDeputyFor(email)

/** Call before such a change, so that a coach without the right to make it is told before filling anything in. */
export function requireChange(email: string): boolean {
  if (!requireEdit()) return false
  if (!isDeputyFor(email)) return true
  toast(NO_ACCESS, 'err')
  return false
}

/** Runs after a refusal: returns false if the open trainee is no longer on the coach's list. */
let isStillListed: () => Promise<boolean> = async () => true
export const checkOpenTrainee = (): Promise<boolean> => isStillListed()
export const afterRefusal = (run: typeof isStillListed): void => {
  isStillListed = run
}

/** Returns whether a change was accepted, and says why if not. Ask for the changed rows: none is a refusal. */
export function accepted<Data>(answer: Answer<Data>, failed?: string): answer is { data: Data; error: null } {
  if (refusal(answer, NO_ACCESS) === NO_ACCESS) void isStillListed()
  return succeeded(answer, NO_ACCESS, failed)
}
