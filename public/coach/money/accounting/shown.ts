/** Types and formats of the accounts, shared by the screen and the printed version. */
import { html, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { sumText } from '../../../../domain/sums.ts'

export type Income = Pick<
  Tables['receipts']['row'],
  'id' | 'receipt_number' | 'client_email' | 'client_name' | 'amount' | 'receipt_date' | 'description'
>
export type Expense = Tables['coach_expenses']['row']

/** Formats an amount with the shekel sign first: "-₪1,250". */
export const shekels = (amount: number): TemplateResult =>
  html`<bdi dir="ltr">${amount < 0 ? '-' : ''}₪${sumText(Math.abs(amount))}</bdi>`

export const wholeShekels = (amount: number): TemplateResult => shekels(Math.round(amount))
