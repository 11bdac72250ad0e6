/** Sends trainees chat messages worded by the panel, for example that they are frozen or have something to sign. */
import { sb } from '../../../backend.ts'
import { sendOnceFor } from '../../../rows/once.ts'
import { panel } from '../../state.ts'
import { threadCoach } from './thread-coach.ts'

const onceFor = sendOnceFor()

/** A message in the trainee's chat, in the name of the signed-in coach, to be stored together with what it tells. */
export const messageTo = (client_email: string, content: string, entry?: string) =>
  sb.from('messages').insert({
    coach_email: threadCoach(client_email),
    client_email,
    sender_email: panel.coachEmail,
    content,
    entry,
  })

/** Stores the message alone. Pressing again after a lost answer doesn't store it twice. */
export const writeToTrainee = (email: string, content: string) =>
  onceFor(email)(content, (entry) => messageTo(email, content, entry).returning('id'))
