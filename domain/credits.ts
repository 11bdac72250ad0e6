/** What AI work costs in credits, and what credits cost. */

export const PLAN_COST = 100
export const MENU_COST = 150

/** A plan from photos: the first ones of each coach cost less. */
export const PHOTO_PLAN = { firstOnes: 5, first: 500, later: 750 }
export const photoPlanCost = (built: number): number =>
  built < PHOTO_PLAN.firstOnes ? PHOTO_PLAN.first : PHOTO_PLAN.later

export interface CreditPack {
  tokens: number
  /** Shekels. */
  price: number
  isPopular?: true
}

/** What a coach can buy at once. */
export const CREDIT_PACKS: readonly CreditPack[] = [
  { tokens: 500, price: 50 },
  { tokens: 1100, price: 100, isPopular: true },
  { tokens: 3000, price: 250 },
]

/** For each coach whom he brought, once that one is active. */
export const COACH_REFERRAL_REWARD = 500

/** Hours of automatic replies: so much each, and so much for every purchase. */
export const AUTOPILOT_RATE = 10
export const AUTOPILOT_ACTIVATION = 10
export const AUTOPILOT_MOST_HOURS = 720
export const autopilotCost = (hours: number): number =>
  hours > 0 ? hours * AUTOPILOT_RATE + AUTOPILOT_ACTIVATION : 0
