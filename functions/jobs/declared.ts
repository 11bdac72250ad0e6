/** Reads what a trainee has declared about their health, for the AI. */
import type { Tables } from '../../backend/client/client.ts'
import { declaredLines } from '../../domain/declared-health.ts'
import type { Call } from '../function.ts'
import { read } from './read.ts'

/**
 * Returns the lines for the AI. What was signed for an earlier coach is left out, because the trainee's present coach reads
 * the answer, and may not see that declaration.
 */
export async function declaredBy(
  sb: Call['sb'],
  { email, agreed_at }: Pick<Tables['clients']['row'], 'email' | 'agreed_at'>,
): Promise<string> {
  const signed = sb.from('signed_documents').select('answers').eq('client_email', email)
  const seen = agreed_at ? signed.gte('signed_at', agreed_at) : signed
  const [newest] = await read(seen.eq('doc_type', 'health_declaration').order('signed_at', 'desc').limit(1))
  return declaredLines(newest?.answers)
}
