/** When the offers to renew are in sight: once his coaching has ended, and whenever he asks for them. */
import { contentIsLocked, mayRenew } from '../../app/coaching/period.ts'
import { goDetail } from '../../go.ts'

/** Each showing reads the offers anew. */
let asked: object | null = null
const ended = {}

export const renewal = {
  showing(): object | null {
    if (!mayRenew()) return null
    return asked ?? (contentIsLocked() ? ended : null)
  },
}

export function showRenewal(): void {
  asked = {}
  goDetail('workouts', 'renewal-section')
}
