/** Sends trainees chat messages worded by the panel, for example that they are frozen or have something to sign. */
import type { Answer } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { sendOnceFor } from '../../../rows/once.ts'
import { panel } from '../../state.ts'
import { threadCoach } from './thread-coach.ts'

const onceFor = sendOnceFor()

/**
 * Writes into the trainee's chat, in the name of the signed-in coach. The message is stored only if its row comes back.
 * Pressing again after a lost answer doesn't store it twice. `entry`: a key that other devices would use for the same
 * news, so that the trainee reads it once. Returns the stored message, which may be the one from another device.
 */
export function writeToTrainee(
  email: string,
  content: string,
  entry?: string,
): Promise<Answer<{ id: number; content: string | null }[]>> {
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
      .returning('id,content'),
  )
}
