/** Counts a person's AI requests before they are sent, because the platform pays for them. */
import { type Call, FunctionError } from '../function.ts'
import { read } from './read.ts'

const refusals: Record<string, [status: number, message: string]> = {
  stranger: [403, 'אין לחשבון הזה גישה ל-AI'],
  ended: [403, 'הליווי הסתיים. אחרי חידוש אפשר שוב להיעזר ב-AI'],
  enough: [429, 'ניצלת את כל בקשות ה-AI של היום. אפשר להמשיך מחר'],
}

export async function countAiRequest({
  sb,
  outside,
  caller,
}: Pick<Call, 'sb' | 'outside'> & { caller: string }): Promise<void> {
  if (!outside.has('ai')) throw new FunctionError(503, 'ה-AI עוד לא חובר במערכת הזו. פנה למנהל המערכת')
  const refusal = await read(sb.rpc('count_ai_request', { p_email: caller }))
  if (refusal) throw new FunctionError(...refusals[refusal]!)
}
