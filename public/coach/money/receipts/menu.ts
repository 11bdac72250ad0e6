/** The menu of a receipt in a list of all receipts. Those of deleted trainees, who have no card, are only there. */
import type { TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { menuButton } from '../../../ui/menu.ts'
import { toast } from '../../../ui/toast.ts'
import { mayEdit } from '../../edit-rights.ts'
import { type Receipt, reloadMoneyOf } from '../../money.ts'
import { traineeOf } from '../../state.ts'
import { askToCancel } from './cancel.ts'
import { printReceipt } from './print.ts'

type Listed = Pick<Receipt, 'id' | 'receipt_number' | 'client_email' | 'amount'>

/** `reload`: reloads the list after the receipt was cancelled. */
export const receiptMenu = (receipt: Listed, reload: () => unknown): TemplateResult =>
  menuButton(`קבלה ${receipt.receipt_number}`, () => [
    { label: '🖨 הדפס', run: () => void printAgain(receipt) },
    ...(mayEdit() ? [{ label: '✕ בטל', danger: true, run: () => void cancel(receipt, reload) }] : []),
  ])

/**
 * Fetches the full row by id first, because the list's rows carry just the four fields of
 * `Listed`.
 */
async function printAgain({ id }: Listed): Promise<void> {
  const { data, error } = await sb.from('receipts').select().eq('id', id).one()
  if (error) toast(`שגיאה: ${error.message}`, 'err')
  else printReceipt(data)
}

async function cancel(receipt: Listed, reload: () => unknown): Promise<void> {
  const { client_email } = receipt
  // Reads the account by email instead of through `money.of`, which needs a card. The columns are
  // those of `Movement`, so a field added there must be selected here too.
  const { data, error } = await sb
    .from('client_debt_transactions')
    .select('id,receipt_id,by_receipt,with_payment,type,status,amount,created_at')
    .eq('client_email', client_email)
  if (error) return toast(`שגיאה: ${error.message}`, 'err')
  // A refusal such as 'already-cancelled' gives `{}`, which is truthy, so an outdated list still
  // reloads. Only undefined, when the coach kept the receipt or the call failed, stops here.
  if (!(await askToCancel(receipt, data))) return
  // Without a trainee in the state, the second entry is falsy and `Promise.all` waits for the list
  // alone.
  await Promise.all([reload(), traineeOf(client_email) && reloadMoneyOf(client_email)])
}
