/** Decides when the renewal offers are shown: after the coaching has ended, and once the trainee has asked for them. */
import { contentIsLocked, mayAskForTrack, mayRenew } from '../../app/coaching/period.ts'
import { checkCoachApproval } from '../../coach.ts'
import { goDetail } from '../../go.ts'

let isAsked = false

export const showsRenewal = (): boolean => (mayRenew() || mayAskForTrack()) && (isAsked || contentIsLocked())

export function showRenewal(): void {
  isAsked = true
  void checkCoachApproval() // loads the coach's newest offers
  goDetail('workouts', 'renewal-section')
}
