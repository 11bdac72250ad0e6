/**
 * What stands before and after everything that writes a trainee's data: may this coach, and was it stored? The
 * gate is a convenience: row rules are what refuses.
 */
import type { Answer } from '../../backend/client/client.ts'
import * as answers from '../rows/answers.ts'
import { toast } from '../ui/toast.ts'
import { isDeputyFor, panel } from './state.ts'

/** A deputy's saves become proposals to his senior; the database refuses his direct writes. */
export const mayEdit = (): boolean => panel.canEdit || isDeputyFor(panel.activeEmail)

export function requireEdit(): boolean {
  if (mayEdit()) return true
  toast('מצב צפייה בלבד — אין הרשאת עריכה', 'err')
  return false
}

export const NOT_HIS = 'אין הרשאה למתאמן הזה'

/** A trainee's own row is his coach's to change: a deputy proposes plans and menus, and changes nothing else. */
export const mayChange = (email: string): boolean => panel.canEdit && !isDeputyFor(email)

/** The gate before such a change: whoever would be refused hears it before he fills anything in. */
export function requireChange(email: string): boolean {
  if (!requireEdit()) return false
  if (!isDeputyFor(email)) return true
  toast(NOT_HIS, 'err')
  return false
}

/** After a refusal the panel looks whether the open trainee is still there. */
let look: () => Promise<unknown> = async () => {}
export const lookForHim = (): Promise<unknown> => look()
export const afterRefusal = (run: typeof look): void => {
  look = run
}

/** Why something was not done, or null when it was. The changed rows are asked for: none of them is a refusal. */
export function refusal(answer: Answer<unknown>): string | null {
  const why = answers.refusal(answer, NOT_HIS)
  if (why === NOT_HIS) void look()
  return why
}

/** Was it done? If not, the coach is told so, and why. */
export const succeeded = <Data>(
  answer: Answer<Data>,
  failed?: string,
): answer is { data: Data; error: null } =>
  refusal(answer) === null || answers.succeeded(answer, NOT_HIS, failed)
