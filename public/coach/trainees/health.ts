/** A trainee's health score, from what the panel knows of him. */
import { computeHealth, type Health } from '../../../domain/health-score.ts'
import { panel, type Trainee } from '../state.ts'

export const healthOf = (trainee: Trainee): Health =>
  computeHealth(trainee, {
    risk: panel.churnAlerts.get(trainee.email)?.risk_score,
    debt: panel.clientDebtMap.get(trainee.email),
    packageStatus: panel.clientPackageMap.get(trainee.email)?.status,
  })

/** The score's band, as a tone of the look. */
export function healthTone({ score }: Health): 'cold' | 'good' | 'warn' | 'bad' {
  if (score === null) return 'cold'
  if (score >= 70) return 'good'
  return score >= 40 ? 'warn' : 'bad'
}
