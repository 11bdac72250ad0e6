/** Lines that the panel itself writes to a trainee: he is frozen, something is left to sign. */
import type { Answer } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { sendOnceFor } from '../../../rows/once.ts'
import { panel } from '../../state.ts'
import { threadCoach } from './thread-coach.ts'

const onceFor = sendOnceFor()

/**
 * Into his own thread, in the name of whoever pressed. The row that comes back is the proof that it is there. Pressed
 * again because no answer came, the same words stand there once. `entry`: the key of what other devices may tell him too.
 */
export function writeToTrainee(
  email: string,
  content: string,
  entry?: string,
): Promise<Answer<{ id: number }[]>> {
  return onceFor(email)(content, (ofThisPress) =>
    sb
      .from('messages')
      .insert({
        coach_email: threadCoach(email),
        client_email: email,
        sender_email: panel.coachEmail,
        content,
        entry: entry ?? ofThisPress,
      })
      .returning('id'),
  )
}
