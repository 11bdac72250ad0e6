import { app } from '../../state.ts'

/** His coach gives something to those who bring a friend. */
export const isReferring = (): boolean => app.coach?.referral_enabled === true
