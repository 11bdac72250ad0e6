/*
 * Checks the score, the label and the reasons that `computeHealth` derives from a trainee's row
 * and facts. The clock is passed in, so ages in days and the ends of freezes are fixed.
 */
import { expect, test } from 'vitest'
import { computeHealth, type HealthFacts, type HealthRow } from './health-score.ts'

const now = new Date(2026, 2, 20, 12)
const daysAgo = (days: number) => new Date(now.getTime() - days * 86_400_000).toISOString()

/** A trainee about whom nothing is known. */
const row: HealthRow = { frozen_until: null, no_show_count: null, last_seen: null, unfrozen_at: null }

// The second row loses 40 + 24 + 15 + 20 + 20 = 119 points and stops at 0. Four absences would
// cost 32, but the cap is 24. 3.9 days count as 3, which is free, and a risk of 1 rounds to 0
// points. A freeze until the 19th makes absence count from noon on the 20th, which is `now`, so
// the old `last_seen` costs nothing.
test.each<[Partial<HealthRow>, HealthFacts, number | null, string]>([
  [{}, {}, 100, 'תקין'],
  [
    { no_show_count: 3, last_seen: daysAgo(20) },
    { risk: 100, debt: 600, packageStatus: 'expired' },
    0,
    'בסיכון',
  ],
  [{ no_show_count: 4 }, {}, 76, 'תקין'],
  [{ last_seen: daysAgo(14) }, { debt: 500, packageStatus: 'pending' }, 75, 'תקין'],
  [{ last_seen: daysAgo(15) }, { debt: 501 }, 65, 'דורש תשומת לב'],
  [{ last_seen: daysAgo(3.9) }, { risk: 1, packageStatus: 'expiring' }, 92, 'תקין'],
  [{ frozen_until: '2026-03-20', no_show_count: 9 }, { risk: 100 }, null, 'מוקפא'],
  [{ frozen_until: '2026-03-19', last_seen: daysAgo(20) }, {}, 100, 'תקין'],
  [{ unfrozen_at: daysAgo(5), last_seen: daysAgo(20) }, {}, 95, 'תקין'],
])('%j with %j scores %j, %s', (changes, facts, score, label) => {
  expect(computeHealth({ ...row, ...changes }, facts, now)).toMatchObject({ score, label })
})

test('each reason names the points it took off', () => {
  // 41 × 0.4 = 16.4, which is rounded to 16.
  const health = computeHealth(
    { ...row, no_show_count: 2, last_seen: daysAgo(8) },
    { risk: 41, debt: 1250 },
    now,
  )
  expect(health.reasons).toEqual([
    '🚨 סיכון נטישה 41% (−16)',
    '🚫 2 היעדרויות (−16)',
    '💸 חוב ₪1,250 (−15)',
    '💤 לא נכנס 8 ימים (−10)',
  ])
  expect(computeHealth(row, {}, now).reasons).toEqual(['✅ הכל נראה מצוין'])
  // The score is still 100 here, but the praise is left out because something waits for the coach.
  expect(computeHealth(row, { needsCoach: true }, now).reasons).toEqual([])
})
