/** A trainee's health score, from what the panel knows of him. */
import { isFrozen } from '../../../../domain/calendar.ts'
import { daysToEnd } from '../../../../domain/coaching-period.ts'
import { computeHealth, type Health } from '../../../../domain/health-score.ts'
import { panel, type Trainee } from '../../state.ts'
import { churn, churnAlertOf } from '../churn/alerts.ts'
import { accounts, loadClientDecorations } from './accounts.ts'

/** Null until all that counts is read: half of it would make a trainee at risk look well. */
export function healthOf(trainee: Trainee): Health | null {
  const known = accounts.of(panel)
  if (!(known && churn.of(panel)) && !isFrozen(trainee.frozen_until)) return null
  return computeHealth(trainee, {
    risk: churnAlertOf(trainee.email)?.risk_score,
    debt: known?.clientDebtMap.get(trainee.email),
    hasEnded: (daysToEnd(trainee) ?? 0) < 0,
    packageStatus: known?.clientPackageMap.get(trainee.email)?.status,
  })
}

/** What all health scores are computed from. */
export const readFacts = (): Promise<unknown> => Promise.all([accounts.answer(panel), churn.answer(panel)])

/** Packages, debts or alerts could not be read: scores and sums stay open. */
export const factsFailed = (): boolean => !!accounts.failure(panel) || !!churn.failure(panel)

/** Another try at what could not be read. */
export async function readFactsAgain(): Promise<void> {
  await Promise.all([
    accounts.failure(panel) && loadClientDecorations(),
    churn.failure(panel) && churn.load(panel),
  ])
}
