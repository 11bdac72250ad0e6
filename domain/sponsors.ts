/** What a sponsor earns for the people he brought. His rates hold as they are now, also for past months. */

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
  /** A first package is always paid in cash. */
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

/** Added first, rounded once. */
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
