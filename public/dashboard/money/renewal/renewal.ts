/** Decides when the renewal offers are shown: after the coaching has ended, and whenever the trainee asks for them. */
import { contentIsLocked, mayRenew } from '../../app/coaching/period.ts'
import { goDetail } from '../../go.ts'

/** A new object for each request, so that the offers load again. */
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
