/** What several parts of a card need to know of its trainee: his package, and his account with this coach. */
import { sb } from '../../../backend.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { panel } from '../../state.ts'

export async function readAccount({ email, isOpen }: Card): Promise<void> {
  // Both fields belong to the panel, not to the card, so the previous trainee's values must go
  // before the wait. Undefined means not known yet.
  panel.currentPackage = undefined
  panel.clientDebtTxns = undefined
  const me = panel.coachEmail
  const [packages, debts] = await Promise.all([
    sb
      .from('client_packages')
      .select()
      .eq('client_email', email)
      .eq('coach_email', me)
      .order('created_at', 'desc')
      .limit(1),
    sb
      .from('client_debt_transactions')
      .select()
      .eq('client_email', email)
      .eq('coach_email', me)
      .order('txn_date', 'desc')
      .order('created_at', 'desc'),
  ])
  // The card may have closed during the reads; a late answer must not overwrite what the next card
  // shows.
  if (!isOpen()) return
  if (packages.error || debts.error) toast('הטעינה לא הושלמה — רענן את העמוד', 'err', { seconds: 6 })
  // Null means that the trainee has no package. After a failed read the field stays undefined, and
  // the other answer is still kept.
  if (packages.data) panel.currentPackage = packages.data[0] ?? null
  if (debts.data) panel.clientDebtTxns = debts.data
  changed()
}
