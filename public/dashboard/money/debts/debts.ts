/** The trainee's payments and charges, newest first. They include those with former coaches. */
import type { Answer, Procedures, Tables } from '../../../../backend/client/client.ts'
import { openDebt } from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { reading, together } from '../../../rows/reading.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { toast } from '../../../ui/toast.ts'
import { coachOrOwner } from '../../coach.ts'
import { type App, app, asTrainee } from '../../state.ts'

interface Account {
  rows: readonly Row[]
  /** What the trainee owes their coach and earlier ones, as the coaches' lists say it. */
  sums: Procedures['own_debts']['result']
}

/** Kept for the whole app, not per day: on a new day, yesterday's data stays until the new data has loaded. */
const read = reading(
  (_: App): Promise<Answer<Account>> =>
    asTrainee((email) =>
      together({
        rows: sb
          .from('client_debt_transactions')
          .select()
          .eq('client_email', email)
          .order('txn_date', 'desc')
          .order('created_at', 'desc'),
        sums: sb.rpc('own_debts'),
      }),
    ),
)

/** Loads the account. While a reported payment awaits the coach's approval, it loads again every half minute. */
export async function loadDebtCard(): Promise<void> {
  clearTimeout(timer)
  const account = await read.load(app)
  if (!account) return
  const { rows } = account
  remember(wasThere(), debts.isThere() ? 'yes' : null)
  tellApproved(rows)
  if (rows.some(isWaiting)) timer = setTimeout(() => document.hidden || loadDebtCard(), INTERVAL)
}

/** Under this key, the device remembers that the trainee's account wasn't empty. */
const wasThere = (): string => `zv_account_${app.currentEmail}`

/** In ms. */
const INTERVAL = 30_000
let timer: ReturnType<typeof setTimeout> | undefined

type Row = Tables['client_debt_transactions']['row']
const isWaiting = ({ status }: Row): boolean => status === 'pending'

type Sum = Account['sums'][number]
const isOfEarlierCoach = ({ coach_email }: Sum): boolean => coach_email !== app.clientData?.coach_email
/** Nobody records payments to an earlier coach who doesn't work here any more. */
const isUncounted = (sum: Sum): boolean => isOfEarlierCoach(sum) && !!sum.has_left

const balanceOf = (which: (sum: Sum) => boolean): number =>
  (read.of(app)?.sums ?? []).filter(which).reduce((total, { balance }) => total + balance!, 0)

/** Tells the trainee once when a payment was approved, even if that happened while the app was closed. */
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
  if (sum) toast(`${coachOrOwner().the} אישר את התשלום שלך: ${inShekels(sum)} ✓`, 'ok', { seconds: 6 })
}

export const debts = {
  /** Resolves when the account has loaded or failed to load. Returns nothing if it is known. */
  known: () => (read.of(app) ? undefined : read.answer(app)),
  rows: () => read.of(app)?.rows,
  failure: () => read.failure(app),
  /** Renders the loading state, or the error with a retry, while there is no data. */
  missing: () => read.view(app, 'המצב הכספי לא נטען', () => null),
  /** What the trainee owes, or null until the account has loaded. */
  balance: (): number | null => (read.of(app) ? balanceOf((sum) => !isUncounted(sum)) : null),
  /** What the trainee owes former coaches. The current coach can't approve payments for it. */
  former: (): number => openDebt(balanceOf((sum) => isOfEarlierCoach(sum) && !isUncounted(sum))),
  /** What the account shows as open with earlier coaches who left. It isn't part of the balance. */
  uncounted: (): number => openDebt(balanceOf(isUncounted)),
  /** What the months with the present coach add up to that have begun and that nobody has charged. */
  openMonths: (): number => read.of(app)?.sums.find((sum) => !isOfEarlierCoach(sum))?.open_months ?? 0,
  /** False if the account is empty. Until it has loaded, the last answer counts, so that the home screen doesn't jump. */
  isThere: (): boolean =>
    read.of(app)
      ? debts.rows()!.length > 0 || debts.openMonths() > 0
      : !!read.failure(app) || remembered(wasThere()) !== null,
}
