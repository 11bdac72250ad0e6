/** Errors for uploads and downloads. Pages show these messages to the user unchanged. */
import { Refusal } from '../refusal.ts'

export const notFound = () => new Refusal(404, 'not_found', 'הקובץ לא נמצא')
export const badName = () => new Refusal(400, 'bad_name', 'שם הקובץ אינו תקין')
export const uploadForbidden = () => new Refusal(403, '42501', 'אין הרשאה לשמור קובץ כאן')
export const tooLarge = (limit: number) =>
  new Refusal(413, 'too_large', `הקובץ גדול מדי — עד ${Math.floor(limit / 1024 / 1024)}MB`)
export const quotaExceeded = (limit: number) =>
  new Refusal(413, 'full', `נגמר המקום לקבצים בחשבון הזה — עד ${limit / 1024 ** 3}GB. פנה למנהל המערכת`)

/** Turns a database error about a file's row into a message for the user. */
export function refusedRow(error: unknown): unknown {
  const { code } = error as { code?: string }
  if (code === '42501') return uploadForbidden()
  if (code === '23505') return new Refusal(409, code, 'כבר קיים קובץ בשם הזה')
  return error
}
