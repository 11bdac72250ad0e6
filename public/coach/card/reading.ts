/** What a card reads when it opens: the trainee's plan and menu, his package and his account, all at once. */
import { sb } from '../../backend.ts'
import { toast } from '../../ui/toast.ts'
import { openMenu } from '../menu/section.ts'
import { ensureLibs } from '../start/libraries.ts'
import { panel } from '../state.ts'
import { takePlan } from '../training/plan.ts'
import { openTraining } from '../training/section.ts'
import type { Card } from './card.ts'

let lastRead: Card | null = null

/** Has what this card reads come? */
export const isRead = (card: Card): boolean => card === lastRead

/** Hands each answer to whoever works on it. False when the card was left meanwhile: the answers are dropped. */
export async function readDocuments(card: Card): Promise<boolean> {
  panel.currentPackage = undefined
  panel.clientDebtTxns = undefined
  takePlan(null)
  const { email } = card
  const me = panel.coachEmail

  const [training, menu, packages, debts] = await Promise.all([
    sb.from('training_plans').select('plan').eq('client_email', email).maybeOne(),
    sb.from('nutrition_plans').select('plan,archive,day_targets').eq('client_email', email).maybeOne(),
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
    // Both editors look up exercises and foods in the libraries.
    ensureLibs(),
  ])
  if (!card.isOpen()) return false

  if ([training, menu, packages, debts].some(({ error }) => error))
    toast('הטעינה לא הושלמה — רענן את העמוד', 'err', { seconds: 6 })
  if (packages.data) panel.currentPackage = packages.data[0] ?? null
  if (debts.data) panel.clientDebtTxns = debts.data
  openTraining(card, training)
  openMenu(card, menu)
  lastRead = card
  return true
}
