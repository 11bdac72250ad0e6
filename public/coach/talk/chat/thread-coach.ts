/** A trainee's chat is stored under their registered coach's address, even when a deputy writes in it. */
import { panel, traineeOf } from '../../state.ts'

export const threadCoach = (email: string): string => traineeOf(email)?.coach_email ?? panel.coachEmail
