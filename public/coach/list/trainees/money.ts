/** What the panel shows of packages and debts, wherever they stand: amounts, words, and a tone of the look. */
import type { Package } from '../../state.ts'

const statuses: Record<string, { label: string; tone: string }> = {
  active: { label: '🟢 פעיל', tone: 'good' },
  expiring: { label: '🟡 מסיים בקרוב', tone: 'warn' },
  expired: { label: '🔴 פג תוקף', tone: 'bad' },
  pending: { label: '⏳ ממתין לתשלום', tone: 'accent' },
}

export const pkgStatusLabel = (status?: string | null): string =>
  statuses[status ?? '']?.label ?? '⚪ אין חבילה'
export const pkgStatusColor = (status?: string | null): string => statuses[status ?? '']?.tone ?? ''

export function debtStatusColor(balance?: number | null): string {
  if (!balance || balance <= 0) return 'good'
  return balance > 500 ? 'bad' : 'accent'
}

/** What is still to be paid for a package. */
export const owed = ({ amount_total, amount_paid }: Package): number =>
  Math.max(0, (amount_total ?? 0) - (amount_paid ?? 0))
