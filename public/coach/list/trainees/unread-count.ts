/** Which messages the coach has not seen yet. */
import type { Tables } from '../../../../backend/client/client.ts'

type Message = Pick<Tables['messages']['row'], 'client_email' | 'sender_email' | 'created_at'>

/**
 * By trainee, the messages that he wrote after the coach last saw his chat. Times are compared as moments:
 * the stored ones and the device's own are written differently.
 */
export function countUnread(messages: readonly Message[], seen: Record<string, string>): Map<string, number> {
  const counts = new Map<string, number>()
  for (const { client_email: trainee, sender_email, created_at } of messages) {
    if (sender_email !== trainee) continue
    if (Date.parse(created_at) <= Date.parse(seen[trainee] ?? '')) continue
    counts.set(trainee, (counts.get(trainee) ?? 0) + 1)
  }
  return counts
}
