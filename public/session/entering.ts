/** Explains to a visitor why signing in failed. */
import type { Failure } from '../../backend/client/client.ts'

/** False for a missing connection, too many tries or a server error: none of them means a wrong password. */
export const isRefusal = ({ status }: Failure): boolean => status !== 0 && status !== 429 && status < 500

export function signInError({ status, code, message }: Failure, refused: string): string {
  if (status === 0) return 'אין חיבור לאינטרנט. בדוק את החיבור ונסה שוב.'
  if (status === 429 || code === 'borrowed_password') return message
  return status >= 500 ? 'השרת לא זמין כרגע. נסה שוב בעוד רגע.' : refused
}
