/** Why the database did not take a new trainee, in words that help his coach. */
import type { Failure } from '../../../backend/client/client.ts'

/**
 * The first match wins. The codes are PostgreSQL's own.
 */
export function dbErrHe({ code, message }: Failure): string {
  // Only the message is put in lower case, so the texts to look for must be written that way.
  const says = (...texts: string[]) => texts.some((text) => message.toLowerCase().includes(text))
  if (code === '23505' || says('duplicate key')) return 'המייל הזה כבר רשום במערכת (ייתכן אצל מאמן אחר).'
  if (code === '42501' || says('row-level security', 'permission denied'))
    return 'אין הרשאה להוסיף מתאמן. אם שינית לאחרונה את מייל הכניסה — התנתק והתחבר מחדש.'
  if (code === '23514') return 'אחד הערכים שנבחרו אינו נתמך במערכת.'
  if (code === '23503') return 'המאמן המשויך לא נמצא במערכת.'
  // A request that never reached the server has no database code, so only the browser's wording
  // identifies it.
  if (says('failed to fetch', 'networkerror')) return 'אין חיבור לשרת. בדוק את החיבור לאינטרנט ונסה שוב.'
  return `שגיאה בשמירה: ${message}`
}
