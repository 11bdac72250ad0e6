/** His account with his coach, with every coach that he had: movements, newest first. */
import type { Tables } from '../../../../backend/client/client.ts'
import { getDebtInfo, openDebt } from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { reading } from '../../../rows/reading.ts'
import { money } from '../../../ui/numbers.ts'
import { toast } from '../../../ui/toast.ts'
import { whoAnswers } from '../../app/coaching/coach.ts'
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

/** Also looks now and then while the coach has a reported payment to approve. */
export async function loadDebtCard(): Promise<void> {
  clearTimeout(timer)
  const rows = await read.load(app)
  if (!rows) return
  tellApproved(rows)
  if (rows.some(isWaiting)) timer = setTimeout(() => document.hidden || loadDebtCard(), OFTEN)
}

const OFTEN = 30_000
let timer: ReturnType<typeof setTimeout> | undefined

type Row = Tables['client_debt_transactions']['row']
const isWaiting = ({ status }: Row): boolean => status === 'pending'

/** Says once that a payment was approved, also when that happened while the app was closed. */
function tellApproved(rows: readonly Row[]): void {
  const key = `zv_claims_${app.currentEmail}`
  const waited = remembered(key)?.split(',') ?? []
  const approved = rows.filter(({ id, status }) => status === 'approved' && waited.includes(String(id)))
  remember(
    key,
    rows
      .filter(isWaiting)
      .map(({ id }) => id)
      .join() || null,
  )
  const sum = approved.reduce((total, { amount }) => total + amount, 0)
  if (sum) toast(`${whoAnswers().the} אישר את התשלום שלך: ${money(sum)} ✓`, 'ok', { seconds: 6 })
}

export const debts = {
  /** Ends once they are known, or could not be read. */
  known: () => read.answer(app),
  rows: () => read.of(app),
  failure: () => read.failure(app),
  /** While there are none: they are on their way, or could not be read. */
  missing: () => read.view(app, 'המצב הכספי לא נטען', () => null),
  /** What he owes; null until it is known. */
  balance(): number | null {
    const rows = read.of(app)
    return rows ? getDebtInfo(rows).balance : null
  },
  /** What the trainee owes a former coach. The present coach can't approve a payment of it. */
  former(): number {
    const present = app.clientData?.coach_email
    const rows = (read.of(app) ?? []).filter(({ coach_email }) => coach_email !== present)
    return openDebt(getDebtInfo(rows).balance)
  },
  /** He has an account, or may have one: there is something to show. */
  isThere: (): boolean => read.of(app)?.length !== 0,
}
