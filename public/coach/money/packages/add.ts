/** Adds held meetings or payments to a package. The database does the sum, so that two devices can add at once. */
import { sb } from '../../../backend.ts'
import type { Card } from '../../card.ts'
import { accepted } from '../../edit-rights.ts'
import type { Package } from '../../state.ts'
import { changeMoney, onceFor } from '../money.ts'

/**
 * Returns a function that adds to the package, and tells whether it did. Get it once for each window: if an answer got
 * lost, the next press there must not add a second time.
 */
export function additionsTo(card: Card, { id }: Package) {
  const once = onceFor(card, `package ${id}`)
  return async (more: { p_sessions?: number; p_paid?: number }): Promise<boolean> => {
    const answer = await once(sb.rpc('add_to_package', { p_id: id, ...more }))
    if (!accepted(answer)) return false
    changeMoney(card, () => ({ package: answer.data[0] }))
    return true
  }
}
