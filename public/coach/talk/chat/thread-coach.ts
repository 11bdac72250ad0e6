/** Whose chat a trainee's messages belong to: his registered coach's, also when a deputy writes in it. */
import { panel, traineeOf } from '../../state.ts'

export const threadCoach = (email: string): string => traineeOf(email)?.coach_email ?? panel.coachEmail

/** The coaches whose threads he may read: his own, and those of the seniors whose trainees he sees. */
export function myThreadCoaches(): string[] {
  const seniors = panel.clients.flatMap(({ _deputy, coach_email }) =>
    _deputy && coach_email ? [coach_email] : [],
  )
  return [...new Set([panel.coachEmail, ...seniors])]
}
