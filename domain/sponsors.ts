/** What a sponsor earns for the people they referred. The sponsor's current rates also apply to past months. */

interface Rates {
  presenter_first_pct: number | null
  presenter_recurring_pct: number | null
  presenter_recurring_type: string | null
}

interface Payment {
  amount: number
  kind: string
}

interface Reward {
  percent: number
  amount: number
  /** False for a first package: its reward is always cash. */
  inTokens: boolean
}

export function rewardOf(sponsor: Rates, { amount, kind }: Payment): Reward {
  const isFirst = kind === 'first'
  const percent = Number(isFirst ? sponsor.presenter_first_pct : sponsor.presenter_recurring_pct) || 0
  return {
    percent,
    amount: (amount * percent) / 100,
    inTokens: !isFirst && sponsor.presenter_recurring_type === 'tokens',
  }
}

/** Sums the rewards. Rounds only the totals, not each reward. */
export function rewardsOf(sponsor: Rates, payments: readonly Payment[]): { cash: number; tokens: number } {
  const rewards = payments.map((payment) => rewardOf(sponsor, payment))
  const sum = (inTokens: boolean) =>
    Math.round(
      rewards
        .filter((reward) => reward.inTokens === inTokens)
        .reduce((total, { amount }) => total + amount, 0),
    )
  return { cash: sum(false), tokens: sum(true) }
}
