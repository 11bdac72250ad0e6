/** The lobby's sections for growing the business: referrals, and former trainees who could come back. */
import { coachReferral } from './coaches.ts'
import { pendingReferrals } from './pending.ts'
import { referralSettings } from './programme.ts'
import { winBack } from './win-back.ts'

export const growthSections = [referralSettings, coachReferral, pendingReferrals, winBack]
