/** The members of the group chat: a coach and all their trainees. */
import { sendPush } from '../../../shared/push/send-push.ts'
import { loadClients } from '../../list/trainees/trainees.ts'
import { panel, type Trainee } from '../../state.ts'

/**
 * Returns the coach whose group the panel uses. Deputies who have neither editing rights nor trainees of their own use
 * their senior coach's group.
 */
export const groupCoach = (): string =>
  panel.canEdit || panel.clients.some(({ isSharedBySenior }) => !isSharedBySenior)
    ? panel.coachEmail
    : (panel.seniorCoaches[0] ?? panel.coachEmail)

/** The trainees in the group whom the signed-in coach sees. */
export const groupMembers = (): Trainee[] =>
  panel.clients.filter(({ coach_email }) => coach_email === groupCoach())

/** Whether the coach may write to the group. Active deputies may too, even without editing rights. */
export const mayWriteToAll = (): boolean => panel.canEdit || panel.seniorCoaches.length > 0

/**
 * Sends a push notification to the whole group, or to the trainees that `everybody` returns. The server refuses all of
 * them if one has left the coach since the list loaded, so after a refusal this reloads the list and tries once more.
 */
export async function pushToAll(
  title: string,
  text: string,
  everybody: () => readonly Trainee[] = groupMembers,
): ReturnType<typeof sendPush> {
  const send = () =>
    sendPush(
      everybody().map(({ email }) => email),
      title,
      text,
    )
  const sent = await send()
  if (sent !== 'forbidden') return sent
  await loadClients()
  return send()
}
