/** Types of the accounts, shared by the screen and the printed version. */
import type { Tables } from '../../../../backend/client/client.ts'

export type Income = Pick<
  Tables['receipts']['row'],
  'id' | 'receipt_number' | 'client_email' | 'client_name' | 'amount' | 'receipt_date' | 'description'
>
export type Expense = Tables['coach_expenses']['row']
