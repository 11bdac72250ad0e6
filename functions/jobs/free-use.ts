/** Work that the subscription covers: it costs no credits, and still stands in the coach's history. */
import type { Client } from '../../backend/client/client.ts'

export async function noteFreeUse(
  sb: Client,
  coach: string,
  kind: 'autopilot' | 'churn',
  /** Ends with "כלול במנוי". */
  label: string,
): Promise<void> {
  // It comes last, after the work was done: what fails here must not have it done again.
  const { data } = await sb.from('coach_tokens').select('balance').eq('coach_email', coach).maybeOne()
  await sb
    .from('token_usage')
    .insert({ coach_email: coach, amount: 0, kind, label, balance_after: data?.balance ?? null })
}
