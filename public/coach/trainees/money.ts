/** What a package's status and a debt look like, wherever the panel shows them: words, and a tone of the look. */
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
