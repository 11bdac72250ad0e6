/** Sends trainees chat messages from outside the chat. */
import { sb } from '../backend.ts'
import { once } from '../rows/once.ts'
import { panel, traineeOf } from './state.ts'

/** A trainee's chat is stored under their registered coach's address, even when a deputy writes in it. */
export const threadCoach = (email: string): string => traineeOf(email)?.coach_email ?? panel.coachEmail

/**
 * A message that a button of the panel words, for example that the trainee is frozen, to be stored together with what it
 * tells. It answers nothing that the trainee has asked in the chat, even if the coach has edited it.
 */
export const noticeTo = (client_email: string, content: string) =>
  sb.from('messages').insert({
    coach_email: threadCoach(client_email),
    client_email,
    sender_email: panel.coachEmail,
    content,
    is_automatic: true,
  })

/** Stores a notice alone. */
export const notifyInChat = (email: string, content: string) => once(noticeTo(email, content))
