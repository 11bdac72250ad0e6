/** Rates how a trainee is doing from 0 to 100, with reasons, from data that the coach's panel has already loaded. */
import { addDays, atNoon, currentDay, isFrozen } from './calendar.ts'
import { counted } from './numbers.ts'
import { sumText } from './sums.ts'

export interface Health {
  /** Null for a trainee whose coaching is frozen: they are never at risk. */
  score: number | null
  /** The colour in which the score is shown. */
  tone: 'cold' | 'good' | 'warn' | 'bad'
  label: string
  reasons: string[]
}

/** The columns of the trainee's row that affect the score. */
export interface HealthRow {
  frozen_until: string | null
  no_show_count: number | null
  last_seen: string | null
  /** When a freeze was last ended early. */
  unfrozen_at: string | null
}

/** Data from other tables that affects the score. */
export interface HealthFacts {
  /** `risk_score` of the open churn alert. */
  risk?: number | null
  /** Approved debt balance in shekels. */
  debt?: number | null
  /** `status` of the newest package. */
  packageStatus?: string | null
  /** True when an unread message waits or the coaching has ended. A perfect score then doesn't say that all looks great. */
  needsCoach?: boolean
}

const DAY = 86_400_000

export function computeHealth(row: HealthRow, facts: HealthFacts, now = new Date()): Health {
  if (isFrozen(row.frozen_until, currentDay(now)))
    return { score: null, tone: 'cold', label: 'מוקפא', reasons: ['❄️ המנוי מוקפא — לא נספר כסיכון'] }

  const found = [
    churnRisk(facts.risk ?? 0),
    noShows(row.no_show_count ?? 0),
    debt(facts.debt ?? 0),
    packageState(facts.packageStatus),
    absence(row, now),
  ].filter((deduction) => deduction !== null)

  const score = Math.max(
    0,
    found.reduce((rest, { points }) => rest - points, 100),
  )
  const reasons = found.map(({ points, reason }) => `${reason} (−${points})`)
  if (!reasons.length && !facts.needsCoach) reasons.push('✅ הכל נראה מצוין')
  return { score, ...band(score), reasons }
}

function band(score: number): Pick<Health, 'tone' | 'label'> {
  if (score >= 70) return { tone: 'good', label: 'תקין' }
  if (score >= 40) return { tone: 'warn', label: 'דורש תשומת לב' }
  return { tone: 'bad', label: 'בסיכון' }
}

type Deduction = { points: number; reason: string } | null

const churnRisk = (risk: number): Deduction =>
  risk > 0 ? { points: Math.round(risk * 0.4), reason: `🚨 סיכון נטישה ${risk}%` } : null

const noShows = (count: number): Deduction =>
  count > 0
    ? { points: Math.min(24, 8 * count), reason: `🚫 ${counted(count, 'היעדרות אחת', 'היעדרויות')}` }
    : null

function debt(balance: number): Deduction {
  if (balance <= 0) return null
  const shekels = `₪${sumText(balance)}`
  return balance > 500
    ? { points: 15, reason: `💸 חוב ${shekels}` }
    : { points: 5, reason: `💸 חוב פתוח ${shekels}` }
}

function packageState(status: string | null | undefined): Deduction {
  if (status === 'expired') return { points: 20, reason: '🔴 חבילה פגת תוקף' }
  if (status === 'pending') return { points: 10, reason: '⏳ ממתין לתשלום' }
  if (status === 'expiring') return { points: 8, reason: '🟡 חבילה מסתיימת בקרוב' }
  return null
}

/** Days of a freeze don't count. */
function absence({ last_seen, frozen_until, unfrozen_at }: HealthRow, now: Date): Deduction {
  if (!last_seen) return null
  const thawed = frozen_until && atNoon(addDays(frozen_until, 1)).getTime()
  const since = Math.max(Date.parse(last_seen), Date.parse(unfrozen_at ?? last_seen), thawed || 0)
  const days = Math.floor((now.getTime() - since) / DAY)
  if (days > 14) return { points: 20, reason: `👻 לא נכנס ${days} ימים` }
  if (days > 7) return { points: 10, reason: `💤 לא נכנס ${days} ימים` }
  if (days > 3) return { points: 5, reason: `🕒 לא נכנס ${days} ימים` }
  return null
}
