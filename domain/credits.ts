/** Prices of AI features in credits, and prices of credits in shekels. */
import { amounts } from './amounts.ts'
import { counted } from './numbers.ts'

/** "טוקן אחד", "1,100 טוקנים". */
export const creditsText = (credits: number): string => counted(credits, 'טוקן אחד', 'טוקנים')

export const PLAN_COST = 100
export const MENU_COST = 150

/** Credits for a plan built from photos. Each coach's first five cost less. */
export const PHOTO_PLAN = { firstOnes: 5, first: 500, later: 750 }
export const photoPlanCost = (built: number): number =>
  built < PHOTO_PLAN.firstOnes ? PHOTO_PLAN.first : PHOTO_PLAN.later

export interface CreditPack {
  tokens: number
  /** Shekels. */
  price: number
  isPopular?: true
}

/** The credit packs that a coach can buy. */
export const CREDIT_PACKS: readonly CreditPack[] = [
  { tokens: 500, price: 50 },
  { tokens: 1100, price: 100, isPopular: true },
  { tokens: 3000, price: 250 },
]

/** Credits that a coach gets for each coach they refer, once the referred coach is active. */
export const COACH_REFERRAL_REWARD = amounts.coachReferralReward

/** Credits for automatic replies: a rate per hour, plus an activation fee for each purchase. */
export const {
  perHour: AUTOPILOT_RATE,
  activation: AUTOPILOT_ACTIVATION,
  mostHours: AUTOPILOT_MOST_HOURS,
} = amounts.automaticReply
export const autopilotCost = (hours: number): number =>
  hours > 0 ? hours * AUTOPILOT_RATE + AUTOPILOT_ACTIVATION : 0
