/** The coach's group: he and all his trainees. A deputy without trainees of his own works in his senior's. */
import { sendPush } from '../../../shared/push/send-push.ts'
import { loadClients } from '../../list/trainees/trainees.ts'
import { panel, type Trainee } from '../../state.ts'

export const groupCoach = (): string =>
  panel.canEdit || panel.clients.some(({ _deputy }) => !_deputy)
    ? panel.coachEmail
    : (panel.iAmDeputyOf[0] ?? panel.coachEmail)

/** Those of them whom this coach sees. */
export const groupMembers = (): Trainee[] =>
  panel.clients.filter(({ coach_email }) => coach_email === groupCoach())

/** Who may write to all: a coach who edits, and every active deputy, in his senior's group. */
export const mayWriteToAll = (): boolean => panel.canEdit || panel.iAmDeputyOf.length > 0

/**
 * Rings everybody's phone, all of the group unless others are meant. One who has left since the list was loaded would
 * refuse it for all: it is read anew, once.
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
