/** How coaches came to the platform: as noted by the owner, or else derived from referral codes and sponsors. */

export const COACH_CHANNELS = {
  friend: '🤝 חבר מביא חבר',
  sponsor: '🎤 דרך ספונסר',
  ads: '📢 פרסומת ממומנת',
} as const
export const TRAINEE_CHANNELS = {
  friend: '🤝 חבר מביא חבר',
  instagram: '📸 פנייה באינסטגרם',
  gym: '🏋️ פנייה פיזית במכון',
} as const
export const UNKNOWN_CHANNEL = '❔ לא צוין'

interface Coach {
  email: string
  acq_source: string | null
  acq_ref: string | null
  referral_code: string | null
  referred_by_code: string | null
}

interface Channel {
  source: string | null
  /** Email address of the person who referred the coach. */
  ref: string | null
  /** True when the source was derived, and the owner hasn't confirmed it. */
  isDerived: boolean
}

export function channelOf(
  coach: Coach,
  coaches: readonly Coach[],
  brought: readonly { presenter_email: string; referred_email: string }[],
): Channel {
  if (coach.acq_source) return { source: coach.acq_source, ref: coach.acq_ref || null, isDerived: false }
  if (coach.referred_by_code) {
    const friend = coaches.find(({ referral_code }) => referral_code === coach.referred_by_code)
    return { source: 'friend', ref: friend?.email ?? null, isDerived: true }
  }
  const ownAddress = coach.email.toLowerCase()
  const sponsored = brought.find(({ referred_email }) => referred_email.toLowerCase() === ownAddress)
  return {
    source: sponsored ? 'sponsor' : null,
    ref: sponsored?.presenter_email ?? null,
    isDerived: !!sponsored,
  }
}
