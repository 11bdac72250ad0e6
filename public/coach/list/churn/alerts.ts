/** Open alerts about trainees who may leave. A nightly check writes them. */
import { sb } from '../../../backend.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { type ChurnAlert, panel } from '../../state.ts'

/** The newest open alert of each trainee, by email. */
export const churn = reading(async ({ coachEmail }: typeof panel) =>
  mapAnswer(
    await sb
      .from('churn_alerts')
      .select()
      .eq('coach_email', coachEmail)
      .eq('status', 'new')
      .order('created_at'), // the newest alert of each trainee wins
    (alerts): ReadonlyMap<string, ChurnAlert> => new Map(alerts.map((alert) => [alert.client_email, alert])),
  ),
)

export const churnAlertOf = (email: string): ChurnAlert | undefined => churn.of(panel)?.get(email)
