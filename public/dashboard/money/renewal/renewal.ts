/** Decides when the renewal offers are shown: after the coaching has ended, and whenever the trainee asks for them. */
import { contentIsLocked, mayRenew } from '../../app/coaching/period.ts'
import { goDetail } from '../../go.ts'

/** A new object for each request, so that the offers load again. */
let asked: object | null = null
const ended = {}

/** Returns an object that stands for the shown offers, or null while none are shown. */
export const shownRenewal = (): object | null =>
  mayRenew() ? (asked ?? (contentIsLocked() ? ended : null)) : null

export function showRenewal(): void {
  asked = {}
  goDetail('workouts', 'renewal-section')
}
