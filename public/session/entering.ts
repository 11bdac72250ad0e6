/** Why signing in failed, in words for whoever stands at the door. */
import type { Failure } from '../../backend/client/client.ts'

/** No line, too many tries and a server in trouble are no wrong password. */
export const isRefusal = ({ status }: Failure): boolean => status !== 0 && status !== 429 && status < 500

export function whyNotIn({ status, message }: Failure, refused: string): string {
  if (status === 0) return 'אין חיבור לאינטרנט. בדוק את החיבור ונסה שוב.'
  if (status === 429) return message
  return status >= 500 ? 'השרת לא זמין כרגע. נסה שוב בעוד רגע.' : refused
}
