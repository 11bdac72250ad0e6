/** Counts the chat messages that the coach hasn't seen yet. */
import type { Tables } from '../../../../backend/client/client.ts'

type Message = Pick<Tables['messages']['row'], 'client_email' | 'sender_email' | 'is_ai_reply' | 'created_at'>

/**
 * Counts the messages that each trainee wrote after the coach last saw their chat. A chat that was never opened on this
 * device counts from the coach's last reply before `deviceSince`: otherwise, a new phone would show years of answered
 * messages as new, and hide the one that has just come. Later replies prove nothing, because a message to all trainees
 * or a moved meeting is stored like a reply. Compares times as numbers, because the server and the device write them in
 * different formats.
 */
export function countUnread(
  messages: readonly Message[],
  seen: Record<string, string>,
  deviceSince: string,
): Map<string, number> {
  const seenAt = new Map(Object.entries(seen).map(([trainee, at]) => [trainee, Date.parse(at)]))
  for (const { client_email: trainee, sender_email, is_ai_reply, created_at } of messages) {
    if (seen[trainee] || sender_email === trainee || is_ai_reply) continue
    const at = Date.parse(created_at)
    if (at <= Date.parse(deviceSince)) seenAt.set(trainee, Math.max(seenAt.get(trainee) ?? 0, at))
  }
  const counts = new Map<string, number>()
  for (const { client_email: trainee, sender_email, created_at } of messages) {
    if (sender_email !== trainee) continue
    if (Date.parse(created_at) <= (seenAt.get(trainee) ?? 0)) continue
    counts.set(trainee, (counts.get(trainee) ?? 0) + 1)
  }
  return counts
}
