/** Trainees that need attention now: packages that end, wait for payment or ended, then large debts. */
import { date } from '../../ui/dates.ts'
import { money } from '../../ui/numbers.ts'
import { type Package, panel } from '../state.ts'
import { owed } from '../trainees/money.ts'

/**
 * Flattens the panel's package and debt maps into rows that hold a trainee's email, a tone and a
 * finished line of text. Rows aren't merged by email: a trainee with a pending package and a debt
 * of 600 gets two.
 */
export interface Attention {
  email: string
  tone: string
  line: string
}

export function needAttention(): Attention[] {
  const packages = [...panel.clientPackageMap.values()]
  const withStatus = (status: string, tone: string, line: (found: Package) => string) =>
    packages
      .filter((found) => found.status === status)
      .map((found) => ({ email: found.client_email, tone, line: line(found) }))
  // The order of the spreads is the order of the rows. A balance of 500 adds no row, 501 does.
  return [
    ...withStatus('expiring', 'warn', ({ end_date }) => `מסיים ב-${day(end_date)}`),
    ...withStatus('pending', 'accent', (found) => `חייב ${money(owed(found))}`),
    ...withStatus('expired', 'bad', ({ end_date }) => `פג תוקף — ${day(end_date)}`),
    ...[...panel.clientDebtMap]
      .filter(([, balance]) => balance > 500)
      .map(([email, balance]) => ({ email, tone: 'bad', line: `חוב פתוח — ${money(balance)}` })),
  ]
}

const day = (end: string | null): string => (end ? date(end) : '—')
