/** Lines that the panel itself writes to a trainee: he is frozen, something is left to sign. */
import type { Answer } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { panel } from '../../state.ts'
import { threadCoach } from '../../team/deputies/threads.ts'

/**
 * Into his own thread, in the name of whoever pressed. The row that comes back is the proof that it is there. With the
 * `entry` of a press it stands there once, however often it is sent.
 */
export const writeToTrainee = (
  email: string,
  content: string,
  entry?: string,
): PromiseLike<Answer<{ id: number }[]>> =>
  sb
    .from('messages')
    .insert({
      coach_email: threadCoach(email),
      client_email: email,
      sender_email: panel.coachEmail,
      content,
      entry,
    })
    .returning('id')
