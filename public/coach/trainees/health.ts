/** A trainee's health score, from what the panel knows of him. */
import { computeHealth, type Health } from '../../../domain/health-score.ts'
import { panel, type Trainee } from '../state.ts'

export const healthOf = (trainee: Trainee): Health =>
  computeHealth(trainee, {
    risk: panel.churnAlerts.get(trainee.email)?.risk_score,
    debt: panel.clientDebtMap.get(trainee.email),
    packageStatus: panel.clientPackageMap.get(trainee.email)?.status,
  })
