/** Notices on people's phones, sent by a server function that knows whom this coach may notify. */
import { sb } from '../../backend.ts'

/** Nothing waits for a notice, and nobody is told when it could not be sent. */
export async function sendPush(recipients: readonly string[], title: string, text: string): Promise<void> {
  if (!recipients.length) return
  const { error } = await sb.call('push-notify', { to: recipients, title, body: text })
  if (error) console.warn('push:', error.message)
}
