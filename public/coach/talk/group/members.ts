/** The members of the group chat: a coach and all their trainees. */
import type { Answer } from '../../../../backend/client/client.ts'
import { sendPush } from '../../../shared/push/send-push.ts'
import { panel, type Trainee } from '../../state.ts'
import { loadAllTrainees, loadClients } from '../../trainees.ts'

/** Waits until `groupCoach` is certain. Before that, a message could go to another coach's group. */
export const whenGroupKnown = async (): Promise<Answer<unknown>> =>
  panel.canEdit ? { data: null, error: null } : loadAllTrainees()

/** Deputies who have neither editing rights nor trainees of their own use their senior coach's group. */
export const groupCoach = (): string =>
  panel.canEdit || panel.clients.some(({ isSharedBySenior }) => !isSharedBySenior)
    ? panel.coachEmail
    : (panel.seniorCoaches[0] ?? panel.coachEmail)

/** The trainees in the group whom the signed-in coach sees. */
export const groupMembers = (coach = groupCoach()): Trainee[] =>
  panel.clients.filter(({ coach_email }) => coach_email === coach)

/** Returns the addresses of those who may be notified. */
export const reachable = (people: readonly Trainee[]): string[] =>
  people.flatMap(({ email, is_asked }) => (is_asked ? [] : email))

/**
 * Sends a push notification to the group. The server refuses all of them if one has left the coach since the list loaded, so
 * after a refusal this reloads the list and tries once more.
 */
export async function pushToGroup(title: string, text: string, coach: string): Promise<void> {
  if ((await loadAllTrainees()).error) return
  const send = () => sendPush(reachable(groupMembers(coach)), title, text)
  if ((await send()) !== 'forbidden') return
  await loadClients()
  await send()
}
