/**
 * Checks whether a request stored anything. Row rules turn a forbidden change into "no rows, no error", so callers ask
 * for the changed rows (`returning`), and an answer without rows counts as a refusal.
 */
import { type Answer, type Failure, NOT_ALLOWED } from '../../backend/client/client.ts'
import { toast } from '../ui/toast.ts'

/** Returns why a change was not stored, or null when it was. `noRow`: the message for an answer without rows. */
export function refusal({ data, error }: Answer<unknown>, noRow = NOT_ALLOWED): string | null {
  if (error) return isByRules(error) ? noRow : error.message
  return Array.isArray(data) && !data.length ? noRow : null
}

/** An insert that the row rules refuse comes back as an error without a reason of its own. */
export const isByRules = ({ message }: Failure): boolean => message === NOT_ALLOWED

/** Returns whether the change was stored. If not, shows the user a toast with the reason. */
export function succeeded<Data>(
  answer: Answer<Data>,
  noRow?: string,
  failed = 'שגיאה',
): answer is { data: Data; error: null } {
  const why = refusal(answer, noRow)
  if (answer.error?.stored !== undefined) toast(answer.error.message, 'info', { seconds: 8 })
  else if (why !== null) toast(`${failed}: ${why}`, 'err')
  return why === null
}

/** True when the row exists already: another device or an earlier press stored it first. */
export const isThereAlready = (error?: Failure | null): boolean => error?.code === '23505'

/** True for a missing answer or a server error: the change may have been stored, and a retry may succeed. */
export const isTemporary = ({ status }: Failure): boolean => status === 0 || status >= 500

export const isUnanswered = ({ error }: Answer<unknown>): boolean => !!error && isTemporary(error)

/** Returns the reason for a form that shows its own errors. A missing connection must not look like wrong input. */
export const errorText = ({ status, message }: Failure): string =>
  status ? message : 'אין חיבור לאינטרנט. בדוק את החיבור ונסה שוב.'
