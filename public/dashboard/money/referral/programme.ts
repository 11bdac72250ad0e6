import { myCoach } from '../../coach.ts'

/** Whether the coach rewards trainees who bring a friend. */
export const isReferring = (): boolean => myCoach()?.referral_enabled === true
