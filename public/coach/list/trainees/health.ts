/** A trainee's health score, from what the panel knows of him. */
import { isFrozen } from '../../../../domain/calendar.ts'
import { computeHealth, type Health } from '../../../../domain/health-score.ts'
import { panel, type Trainee } from '../../state.ts'
import { churn, churnAlertOf } from '../churn/alerts.ts'
import { loadClientDecorations } from './trainees.ts'

/** Null until all that counts is read: half of it would make a trainee at risk look well. */
export function healthOf(trainee: Trainee): Health | null {
  const isKnown = panel.moneyRead === 'loaded' && !!churn.of(panel)
  if (!isKnown && !isFrozen(trainee.frozen_until)) return null
  return computeHealth(trainee, {
    risk: churnAlertOf(trainee.email)?.risk_score,
    debt: panel.clientDebtMap.get(trainee.email),
    packageStatus: panel.clientPackageMap.get(trainee.email)?.status,
  })
}

/** Packages, debts or alerts could not be read: scores and sums stay open. */
export const factsFailed = (): boolean => panel.moneyRead === 'failed' || !!churn.failure(panel)

/** Another try at what could not be read. */
export async function readFactsAgain(): Promise<void> {
  await Promise.all([
    panel.moneyRead === 'failed' && loadClientDecorations(),
    churn.failure(panel) && churn.load(panel),
  ])
}
