/** Sends push notifications through a server function, which checks whom the sender may notify. */
import { sb } from '../../backend.ts'

/** `forbidden`: the sender may not notify one of the recipients, so nobody was notified. */
type PushSent = 'sent' | 'forbidden' | 'failed'

/** Sends a notification. Failures are logged, not shown to the user. */
export async function sendPush(
  recipients: readonly string[],
  title: string,
  text: string,
): Promise<PushSent> {
  if (!recipients.length) return 'sent'
  const { error } = await sb.call('push-notify', { to: recipients, title, body: text })
  if (!error) return 'sent'
  console.warn('Push notification not sent:', error.message)
  return error.status === 403 ? 'forbidden' : 'failed'
}
