/** Counts the chat messages that the coach hasn't seen yet. */
import type { Tables } from '../../../../backend/client/client.ts'

type Message = Pick<Tables['messages']['row'], 'client_email' | 'sender_email' | 'created_at'>

/**
 * Counts the messages that each trainee wrote after the coach last saw their chat. Compares times as numbers, because
 * the server and the device write them in different formats.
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
