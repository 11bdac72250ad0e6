/**
 * Was something stored? Row rules turn a forbidden change into "no rows, no error", so the changed rows are asked
 * for (`returning`), and none of them is a refusal.
 */
import type { Answer, Failure } from '../../backend/client/client.ts'
import { toast } from '../ui/toast.ts'

/** Why something was not done, or null when it was. `noRow`: what it means here that no row came back. */
export function refusal({ data, error }: Answer<unknown>, noRow: string): string | null {
  if (error) return isByRules(error) ? noRow : error.message
  return Array.isArray(data) && !data.length ? noRow : null
}

/** A new row that the rules refuse is an error, in words of the database's own. */
const isByRules = ({ code, message }: Failure): boolean =>
  code === '42501' && /row-level security|permission denied/.test(message)

/** Was it done? If not, the person is told so, and why. */
export function succeeded<Data>(
  answer: Answer<Data>,
  noRow: string,
  failed = 'שגיאה',
): answer is { data: Data; error: null } {
  const why = refusal(answer, noRow)
  if (why !== null) toast(`${failed}: ${why}`, 'err')
  return why === null
}

/** Such a row is there already: another device, or an earlier press, was quicker. */
export const isThereAlready = (error?: Failure | null): boolean => error?.code === '23505'

/** Why something failed, for a form that says it itself: no line is no wrong answer. */
export const whyNot = ({ status, message }: Failure): string =>
  status ? message : 'אין חיבור לאינטרנט. בדוק את החיבור ונסה שוב.'
