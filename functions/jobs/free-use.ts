/** Records work that the subscription covers. It costs no credits, but appears in the coach's history. */
import type { Client } from '../../backend/client/client.ts'

export async function recordFreeUse(
  sb: Client,
  coach: string,
  kind: 'autopilot' | 'churn',
  /** Must end with "כלול במנוי". */
  label: string,
): Promise<void> {
  // Ignores failures: the work is already done, and must not be repeated because of this record.
  const { data } = await sb.from('coach_tokens').select('balance').eq('coach_email', coach).maybeOne()
  await sb
    .from('token_usage')
    .insert({ coach_email: coach, amount: 0, kind, label, balance_after: data?.balance ?? null })
}
