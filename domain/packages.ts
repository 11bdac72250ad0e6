/** A trainee's package: the label and colour of its status, the unpaid amount, and the meetings left. */
import { lookUp } from './json.ts'

/** The package lengths on sale, in months, with their labels. */
export const PACKAGE_MONTHS = [
  [1, 'חודש אחד'],
  [3, '3 חודשים'],
  [6, '6 חודשים'],
  [12, 'שנה'],
] as const

const statuses: Readonly<Record<string, { label: string; tone: string }>> = {
  active: { label: '🟢 פעיל', tone: 'good' },
  expiring: { label: '🟡 מסיים בקרוב', tone: 'warn' },
  expired: { label: '🔴 פג תוקף', tone: 'bad' },
  pending: { label: '⏳ ממתין לתשלום', tone: 'accent' },
  frozen: { label: '❄️ מוקפא', tone: 'cold' },
}

/**
 * Returns the label and tone of a package's status. While the trainee is frozen, a running package reads so. `unknown` is
 * the label for a missing or unknown status.
 */
export function packageStatus(
  status: string | null | undefined,
  isFrozen: boolean,
  unknown = '⚪ אין חבילה',
) {
  const shown = isFrozen && (status === 'active' || status === 'expiring') ? 'frozen' : status
  return lookUp(statuses, shown) ?? { label: unknown, tone: '' }
}

interface Bought {
  amount_total: number | null
  amount_paid: number | null
  months_paid: number
}

/**
 * Returns how much of a package is paid. Coaches either enter that in the package or mark its months as paid, so the larger
 * sum counts.
 */
export const paidFor = ({ amount_paid, months_paid }: Bought): number =>
  Math.max(amount_paid ?? 0, Math.round(months_paid))

/** Returns the unpaid amount; 0 for an overpaid package. */
export const owed = (bought: Bought): number => Math.max(0, (bought.amount_total ?? 0) - paidFor(bought))

interface Meetings {
  sessions_total: number | null
  sessions_used: number | null
}

/** Returns the meetings left; negative when more were held than bought. */
export const meetingsLeft = ({ sessions_total, sessions_used }: Meetings): number =>
  (sessions_total ?? 0) - (sessions_used ?? 0)
