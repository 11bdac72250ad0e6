import { myCoach } from '../../app/coaching/coach.ts'

/** His coach gives something to those who bring a friend. */
export const isReferring = (): boolean => myCoach()?.referral_enabled === true
