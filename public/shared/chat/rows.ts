/**
 * Reads and stores chat messages: those between a trainee and a coach, and those in the coach's group. The trainee's and
 * the sender's email address are functions because an address can be corrected while the page is open.
 */
import { sb } from '../../backend.ts'
import { once } from '../../rows/once.ts'
import type { Thread } from './thread.ts'

type Rows = Pick<Thread, 'read' | 'store'>

export const privateRows = (coach: string, me: () => string, trainee = me): Rows => ({
  read: () =>
    sb
      .from('messages')
      .select()
      .eq('coach_email', coach)
      .eq('client_email', trainee())
      .order('created_at', 'desc')
      .limit(100),
  store: (written, draft) =>
    once(
      sb
        .from('messages')
        .insert({ coach_email: coach, client_email: trainee(), sender_email: me(), ...written })
        .returning(),
      { name: draft, again: false },
    ),
})

export const groupRows = (
  coach: string,
  newest: number,
  sender: () => { sender_email: string; sender_name: string },
): Rows => ({
  read: () =>
    sb.from('group_messages').select().eq('coach_email', coach).order('created_at', 'desc').limit(newest),
  store: (written, draft) =>
    once(
      sb
        .from('group_messages')
        .insert({ coach_email: coach, ...sender(), ...written })
        .returning(),
      { name: draft, again: false },
    ),
})
