/** Computes trainees' health scores from data that the panel has loaded. */
import { isFrozen } from '../../../../domain/calendar.ts'
import { daysToEnd, hasPeriod } from '../../../../domain/coaching-period.ts'
import { computeHealth, type Health } from '../../../../domain/health-score.ts'
import { accounts, loadClientDecorations } from '../../accounts.ts'
import { churn, churnAlertOf } from '../../churn-alerts.ts'
import { panel, type Trainee } from '../../state.ts'
import { unreadOf } from '../../unread.ts'

/** Returns null until the person has agreed and all data has loaded: with half of it, a trainee at risk could look fine. */
export function healthOf(trainee: Trainee): Health | null {
  const known = accounts.of(panel)
  if (trainee.is_asked) return null
  if (!(known && churn.of(panel)) && !isFrozen(trainee.frozen_until)) return null
  return computeHealth(trainee, {
    risk: churnAlertOf(trainee.email)?.risk_score,
    debt: known?.clientDebtMap.get(trainee.email),
    needsCoach: unreadOf(trainee.email) > 0 || (daysToEnd(trainee) ?? 0) < 0,
    packageStatus: hasPeriod(trainee) ? known?.clientPackageMap.get(trainee.email)?.status : null,
  })
}

/** Loads the data that health scores are computed from. */
export const readFacts = (): Promise<unknown> => Promise.all([accounts.answer(panel), churn.answer(panel)])

/** Whether packages, debts or alerts failed to load. Scores and sums are then unknown. */
export const factsFailed = (): boolean => !!accounts.failure(panel) || !!churn.failure(panel)

/** Retries what failed to load. */
export async function reloadFacts(): Promise<void> {
  await Promise.all([
    accounts.failure(panel) && loadClientDecorations(),
    churn.failure(panel) && churn.load(panel),
  ])
}
