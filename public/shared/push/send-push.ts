/** Notices on people's phones, sent by a server function that knows whom the sender may notify. */
import { sb } from '../../backend.ts'

/** "forbidden": one of the recipients is not the sender's to notify, so nobody heard of it. */
type PushSent = 'sent' | 'forbidden' | 'failed'

/** Nothing waits for a notice, and nobody is told when it could not be sent. */
export async function sendPush(
  recipients: readonly string[],
  title: string,
  text: string,
): Promise<PushSent> {
  if (!recipients.length) return 'sent'
  const { error } = await sb.call('push-notify', { to: recipients, title, body: text })
  if (!error) return 'sent'
  console.warn('push:', error.message)
  return error.status === 403 ? 'forbidden' : 'failed'
}
