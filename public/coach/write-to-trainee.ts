/** Sends trainees chat messages from outside the chat. */
import { sb } from '../backend.ts'
import { once } from '../rows/once.ts'
import { panel, traineeOf } from './state.ts'

/** A trainee's chat is stored under their registered coach's address, even when a deputy writes in it. */
export const threadCoach = (email: string): string => traineeOf(email)?.coach_email ?? panel.coachEmail

/** The signed-in coach's own words, to be stored together with what they belong to. */
export const messageTo = (client_email: string, content: string, is_automatic = false) =>
  sb.from('messages').insert({
    coach_email: threadCoach(client_email),
    client_email,
    sender_email: panel.coachEmail,
    content,
    is_automatic,
  })

/** A notice worded by the panel, for example that the trainee is frozen, to be stored together with what it tells. */
export const noticeTo = (client_email: string, content: string) => messageTo(client_email, content, true)

/** Stores a notice alone. */
export const notifyInChat = (email: string, content: string) => once(noticeTo(email, content))
