/** The open alerts of trainees who may leave. A nightly check writes them. */
import { sb } from '../../../backend.ts'
import { made, reading } from '../../../rows/reading.ts'
import { type ChurnAlert, panel } from '../../state.ts'

/** By trainee: the newest open alert of each. */
export const churn = reading(async ({ coachEmail }: typeof panel) =>
  made(
    await sb
      .from('churn_alerts')
      .select()
      .eq('coach_email', coachEmail)
      .eq('status', 'new')
      .order('created_at'), // of a trainee's alerts the last one stays
    (alerts): ReadonlyMap<string, ChurnAlert> => new Map(alerts.map((alert) => [alert.client_email, alert])),
  ),
)

export const churnAlertOf = (email: string): ChurnAlert | undefined => churn.of(panel)?.get(email)
