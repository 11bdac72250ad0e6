/** His account with his coach, with every coach that he had: movements, newest first. */
import { getDebtInfo } from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { type App, app, asHim } from '../../state.ts'

/** One for the open app: on a new day yesterday's stands until the new one is read. */
const read = reading((_: App) =>
  asHim((email) =>
    sb
      .from('client_debt_transactions')
      .select()
      .eq('client_email', email)
      .order('txn_date', 'desc')
      .order('created_at', 'desc'),
  ),
)

export const loadDebtCard = () => read.load(app)

export const debts = {
  rows: () => read.of(app),
  failure: () => read.failure(app),
  /** While there are none: they are on their way, or could not be read. */
  missing: () => read.view(app, 'המצב הכספי לא נטען', () => null),
  /** What he owes; null until it is known. */
  balance(): number | null {
    const rows = read.of(app)
    return rows ? getDebtInfo(rows).balance : null
  },
  /** He has an account, or may have one: there is something to show. */
  isThere: (): boolean => read.of(app)?.length !== 0,
}
