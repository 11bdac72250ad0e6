/** Written by `npm run types` from the migrated database. Change the migrations, not this file. */
export const amounts = {
  planMonths: {
    'ליווי חודשי': 1,
    'ליווי 3 חודשים': 3,
    'ליווי 4 חודשים': 4,
    'ליווי חצי שנה': 6,
    'ליווי שנתי': 12,
  },
  selfServePlans: [
    { key: 'm1', label: 'חודש', tokens: 250 },
    { key: 'm3', label: 'שלושה חודשים', tokens: 750 },
    { key: 'm6', label: 'חצי שנה', tokens: 1500 },
  ],
  creditPack: { tokens: 250, price: 100, most: 10 },
  coachReferralReward: 500,
  automaticReply: { perHour: 10, activation: 10, mostHours: 720 },
} as const
