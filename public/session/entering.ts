/** Explains to a visitor why signing in failed. */
import type { Failure } from '../../backend/client/client.ts'
import { errorText } from '../rows/answers.ts'

/** False for a missing connection, too many tries or a server error: none of them means a wrong password. */
export const isRefusal = ({ status }: Failure): boolean => status !== 0 && status !== 429 && status < 500

export function signInError(failure: Failure, refused: string): string {
  const { status, code } = failure
  if (!status || status === 429 || code === 'borrowed_password') return errorText(failure)
  return status >= 500 ? 'השרת לא זמין כרגע. נסה שוב בעוד רגע.' : refused
}
