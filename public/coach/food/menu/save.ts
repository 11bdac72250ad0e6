/** Saves a menu. A deputy's menu is sent to the trainee's coach as a proposal. */
import { nameOf } from '../../../../domain/address.ts'
import { counted } from '../../../../domain/numbers.ts'
import { type Meal, readDayTargets, stripNonMeals } from '../../../../domain/nutrition/menu.ts'
import { readMenuArchive, withReplaced } from '../../../../domain/nutrition/menu-archive.ts'
import { type Charge, idsOf } from '../../../shared/credits/wallet.ts'
import { beforeBuild, type MenuPage, type MenuSaved, targetsIn } from '../../../shared/menu-editor/menu.ts'
import { type StoredPlan, storedPlan } from '../../../shared/plans/stored.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { proposeChange } from '../../team/proposals/propose.ts'
import { chargesOf, resultIsStored } from '../../unsaved-charges.ts'

export const storedMenu = ({ email, trainee }: Card): StoredPlan<'nutrition_plans'> =>
  storedPlan('nutrition_plans', { email, name: nameOf(trainee) })

/**
 * `silent`: the caller reports the result, and a deputy's menu isn't proposed. Otherwise each automatic save would send
 * the senior coach another proposal.
 */
export async function saveNutritionFor(
  card: Card,
  document: StoredPlan<'nutrition_plans'>,
  menu: Parameters<MenuPage['save']>[0],
  silent: boolean,
): Promise<MenuSaved> {
  if (!(silent ? panel.canEdit || card.isDeputy : requireEdit())) return { how: 'failed' }
  if (card.isDeputy) {
    if (silent) return { how: 'nothing' }
    const proposal = {
      kind: 'nutrition_plan',
      payload: menu.plan,
      summary: counted(menu.plan.length, 'ארוחה אחת', 'ארוחות'),
      charges: chargesOf(card, 'menu'),
    } as const
    const isSent = await proposeChange(card, proposal)
    if (isSent) resultIsStored(card, 'menu')
    return { how: isSent ? 'saved' : 'failed' }
  }

  const charges = chargesOf(card, 'menu')
  const saved = await document.save({ ...menu, charges })
  if (saved.how === 'saved') resultIsStored(card, 'menu')
  if (silent) return saved
  if (saved.how === 'saved') toast('תפריט נשמר ✓')
  if (saved.how === 'failed') toast('שגיאה בשמירה', 'err')
  return saved
}

/** Replaces and archives the stored menu of a trainee whose card is closed. Returns true if the new one was stored. */
export async function replaceNutritionOf(card: Card, plan: Meal[], charge?: Charge): Promise<boolean> {
  if (!panel.canEdit || card.isDeputy) return false
  const document = storedMenu(card)
  const { data, error } = await document.read()
  if (error) return false
  const before = readMenuArchive(data?.archive)
  const { goal, ...targets } = targetsIn(card.trainee)
  const replaced = {
    plan: stripNonMeals(data?.plan).plan,
    targets,
    day_targets: readDayTargets(data?.day_targets),
  }
  const archive = withReplaced(before, replaced, beforeBuild())
  const menu = { plan, archive, day_targets: null, charges: idsOf([charge]) }
  return (await document.save(menu)).how === 'saved'
}
