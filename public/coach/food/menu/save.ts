/** Saves a menu. A deputy's menu is sent to the trainee's coach as a proposal. */
import type { Answer } from '../../../../backend/client/client.ts'
import { nameOf } from '../../../../domain/address.ts'
import { counted } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { mapAnswer } from '../../../rows/reading.ts'
import type { MenuPage, MenuSaved } from '../../../shared/menu-editor/menu.ts'
import { type StoredPlan, storedPlan, tellSaved } from '../../../shared/plans/stored.ts'
import type { Card } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { proposeChange } from '../../team/proposals/propose.ts'
import { chargesOf, resultIsStored } from '../../unsaved-charges.ts'

export const storedMenu = ({ email, trainee }: Card): StoredPlan<'nutrition_plans'> =>
  storedPlan('nutrition_plans', { email, name: nameOf(trainee) })

/** Returns what this deputy's last undecided proposal leaves out of the trainee's menu. */
export const proposedAvoid = async ({ email }: Card): Promise<Answer<string[]>> =>
  mapAnswer(
    await sb
      .from('pending_changes')
      .select('avoid')
      .eq('client_email', email)
      .eq('deputy_email', panel.coachEmail)
      .eq('status', 'pending')
      .notNull('avoid')
      .order('created_at', 'desc')
      .limit(1),
    ([last]) => last?.avoid ?? [],
  )

/**
 * `silent`: the caller reports the result, and a deputy's menu isn't proposed. Otherwise each automatic save would send
 * the senior coach another proposal.
 */
export async function saveNutritionFor(
  card: Card,
  document: StoredPlan<'nutrition_plans'>,
  ...[menu, silent, is_new, targets]: Parameters<MenuPage['save']>
): Promise<MenuSaved> {
  if (!(silent ? panel.canEdit || card.isDeputy : requireEdit())) return { how: 'failed' }
  if (card.isDeputy) {
    if (silent) return { how: 'nothing' }
    const proposal = {
      kind: 'nutrition_plan',
      payload: menu.plan,
      plan_seen: document.seen(),
      avoid: menu.avoid,
      summary: counted(menu.plan.length, 'ארוחה אחת', 'ארוחות'),
      charges: chargesOf(card, 'menu'),
      is_new,
    } as const
    const isSent = await proposeChange(card, proposal)
    if (isSent) resultIsStored(card, 'menu')
    return { how: isSent ? 'saved' : 'failed' }
  }

  const charges = chargesOf(card, 'menu')
  const saved = await document.save({ ...menu, charges }, targets)
  if (saved.how === 'saved') resultIsStored(card, 'menu')
  if (!silent) tellSaved(saved, 'תפריט נשמר ✓')
  return saved
}
