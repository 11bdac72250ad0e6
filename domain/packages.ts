/** What a trainee bought: its state in words and colour, what is still to be paid, and how many meetings are left. */
import { _addMonths } from './calendar.ts'

/** The lengths in which packages are sold. */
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
}
const statusOf = (status?: string | null) =>
  Object.hasOwn(statuses, status ?? '') ? statuses[status!] : undefined

/** `unknown`: what is said of a package without a state. */
export const pkgStatusLabel = (status?: string | null, unknown = '⚪ אין חבילה'): string =>
  statusOf(status)?.label ?? unknown
export const pkgStatusColor = (status?: string | null): string => statusOf(status)?.tone ?? ''

interface Bought {
  amount_total: number | null
  amount_paid: number | null
}

/** What is still to be paid for it. */
export const owed = ({ amount_total, amount_paid }: Bought): number =>
  Math.max(0, (amount_total ?? 0) - (amount_paid ?? 0))

interface Meetings {
  sessions_total: number | null
  sessions_used: number | null
}

/** Below 0 when more were held than bought. */
export const meetingsLeft = ({ sessions_total, sessions_used }: Meetings): number =>
  (sessions_total ?? 0) - (sessions_used ?? 0)

/** A day that the last month lacks runs over, as in all forms: 31 January and one month is 3 March. */
export const packageEnd = (start: string, months: number): string => _addMonths(start, months)
