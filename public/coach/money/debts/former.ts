/** Open debts of former trainees, who have another coach now. The former coach can't open their cards any more. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { debtStatusColor, openDebt } from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { reading, together } from '../../../rows/reading.ts'
import { movement } from '../../../shared/money/movement.ts'
import { askNumber } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import type { DebtTransaction } from '../../money.ts'
import { panel } from '../../state.ts'
import { asReported, waitingClaims } from './claim.ts'
import { askToReject, type Decision, decideClaim } from './decide.ts'

/**
 * The object itself serves as key for `accounts` and firstFew, so the same one must be used for as
 * long as the window is open.
 */
interface Former {
  email: string
  name: string
}

/** The former trainees who owe the coach money, or have reported payments that wait for an answer (`pending`). */
export const formerDebts = reading((_: typeof panel) => sb.rpc('former_debts'))

/**
 * Filtered by trainee and by coach, because the trainee may have an account with the present coach
 * too. Within one day, created_at puts the later row first. The balance is not summed from the
 * rows but taken from former_debts, which is read along with them.
 */
const accounts = reading(({ email }: Former) =>
  together({
    rows: sb
      .from('client_debt_transactions')
      .select()
      .eq('client_email', email)
      .eq('coach_email', panel.coachEmail)
      .order('txn_date', 'desc')
      .order('created_at', 'desc'),
    debts: sb.rpc('former_debts'),
  }),
)

/**
 * Loads at each opening, even if this account was read before, and doesn't wait for the answer
 * before it opens the window. A trainee who no longer appears in former_debts gets a balance of 0,
 * which also hides the button for a payment.
 */
export function openFormerAccount(former: Former): void {
  void accounts.load(former)
  openSheet({ title: `💳 ${former.name}`, note: 'כבר לא מתאמן אצלך', layout: 'side' }, () =>
    accounts.view(
      former,
      'הנתונים הכספיים לא נטענו',
      ({ rows, debts }) =>
        account(former, rows, debts.find(({ client_email }) => client_email === former.email)?.balance ?? 0),
      4,
    ),
  )
}

function account(former: Former, rows: readonly DebtTransaction[], balance: number): TemplateResult {
  // The rows are drawn without actions, so nothing can be deleted from this window.
  const { shown, more } = firstFew(former, rows, 10, 'תנועות')
  return html`
    ${waitingClaims(rows, {
      async approve(claim) {
        const answer = await asReported(rows, claim)
        if (answer) await decide(former, claim, answer)
      },
      reject: async (claim) => (await askToReject()) && decide(former, claim, 'rejected'),
    })}
    ${keyFigures({ value: inShekels(openDebt(balance)), label: 'יתרת חוב אליך', tone: debtStatusColor(balance) }, [])}
    ${balance > 0 ? html`<button class="button" @click=${press(() => addPayment(former, balance))}>💰 הוסף תשלום</button>` : nothing}
    <ul class="list">${shown.map((row) => movement(row))}</ul>
    ${more}`
}

/**
 * Passes no purpose and asks for none, unlike approveDebtClaim. A row that another device had
 * already decided is returned as well, so the window is read again in that case too.
 */
async function decide(former: Former, { id }: DebtTransaction, status: Decision): Promise<void> {
  if (await decideClaim(id, status)) await readAgain(former)
}

/**
 * Suggests the whole balance, which the coach can lower for a part payment. Closing the question
 * gives null and ends without a message.
 */
async function addPayment(former: Former, balance: number): Promise<void> {
  if (!requireEdit()) return
  const amount = await askNumber(`כמה שילם ${former.name}?`, {
    money: true,
    unit: '₪',
    value: balance,
    yes: 'שמור',
  })
  if (amount === null) return
  if (Math.round(amount * 100) <= 0) return toast('הכנס סכום תקין', 'err')
  // Sends the balance the coach saw next to the sum: for 100 paid of a debt of 300, p_amount is
  // 100 and p_shown is 300.
  const payment = { p_client: former.email, p_amount: amount, p_shown: balance }
  if (succeeded(await once(sb.rpc('settle_former_debt', payment)))) toast('✓ תשלום נוסף')
  void readAgain(former) // another device may have changed the debt
}

/**
 * Two readings hold this debt: the account in the open window and the list of former trainees.
 * Loading just one would let them disagree.
 */
const readAgain = (former: Former) => Promise.all([accounts.load(former), formerDebts.load(panel)])
