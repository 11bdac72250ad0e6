/** A trainee's chat is stored under their registered coach's address, even when a deputy writes in it. */
import { panel, traineeOf } from '../../state.ts'

export const threadCoach = (email: string): string => traineeOf(email)?.coach_email ?? panel.coachEmail

/** The coaches whose chats are open to the signed-in coach: their own, and those of seniors who show them trainees. */
export function myThreadCoaches(): string[] {
  const seniors = panel.clients.flatMap(({ isSharedBySenior, coach_email }) =>
    isSharedBySenior && coach_email ? [coach_email] : [],
  )
  return [...new Set([panel.coachEmail, ...seniors])]
}
