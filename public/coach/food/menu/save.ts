/** Saving a menu, by the way that fits: a coach writes it, and a deputy proposes it to the trainee's coach. */
import type { MenuDocument, MenuSaved } from '../../../shared/menu-editor/menu.ts'
import { type StoredPlan, storedPlan } from '../../../shared/plans/stored.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { nameOf, panel } from '../../state.ts'
import { proposeChange } from '../../team/deputies/proposals.ts'

export const storedMenu = ({ email, trainee }: Card): StoredPlan<'nutrition_plans'> =>
  storedPlan('nutrition_plans', { email, name: nameOf(trainee) })

/** Day targets that are not handed in stay as they are stored. */
type Values = Pick<MenuDocument, 'plan'> & Partial<MenuDocument>

/**
 * Without a `document`, as for a trainee whose card was left, it goes over what is stored now. `silent`: the caller
 * says how it went, and nothing is proposed, or each edit that saves itself would send the senior another proposal.
 */
export async function saveNutritionFor(
  card: Card,
  { plan, dayTargets }: Values,
  silent = false,
  document?: StoredPlan<'nutrition_plans'>,
): Promise<MenuSaved> {
  if (!(silent ? panel.canEdit || card.isDeputy : requireEdit())) return { how: 'failed' }
  if (card.isDeputy) {
    if (silent) return { how: 'nothing' }
    const proposal = { kind: 'nutrition_plan', payload: plan, summary: `${plan.length} ארוחות` } as const
    return { how: (await proposeChange(card, proposal)) ? 'saved' : 'failed' }
  }

  const saved = await store(document ?? (await readFirst(card)), { plan, dayTargets })
  if (silent) return saved
  if (saved.how === 'saved') toast('תפריט נשמר ✓')
  if (saved.how === 'failed') toast('שגיאה בשמירה', 'err')
  return saved
}

async function readFirst(card: Card): Promise<StoredPlan<'nutrition_plans'> | null> {
  const document = storedMenu(card)
  return (await document.read()).error ? null : document
}

async function store(
  document: StoredPlan<'nutrition_plans'> | null,
  { plan, dayTargets }: Values,
): Promise<MenuSaved> {
  if (!document) return { how: 'failed' }
  return document.save({ plan, ...(dayTargets !== undefined && { day_targets: dayTargets }) })
}
