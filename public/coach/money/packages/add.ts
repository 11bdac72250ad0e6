/** Adds held meetings or payments to a package. The database does the sum, so that two devices can add at once. */
import { sb } from '../../../backend.ts'
import type { Card } from '../../card.ts'
import { succeeded } from '../../edit-rights.ts'
import type { Package } from '../../state.ts'
import { changeMoney, onceFor } from '../money.ts'

/** Returns whether it was added. */
export async function addToPackage(
  card: Card,
  { id }: Package,
  more: { p_sessions?: number; p_paid?: number },
): Promise<boolean> {
  const answer = await onceFor(card, `package ${id}`)(more, (p_entry) =>
    sb.rpc('add_to_package', { p_id: id, ...more, p_entry }),
  )
  if (!succeeded(answer)) return false
  changeMoney(card, () => ({ package: answer.data[0] }))
  return true
}
