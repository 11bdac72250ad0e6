/**
 * Open alerts about trainees who may leave. A nightly check creates them, and repeats an alert every five days while the
 * trainee stays inactive.
 */
import { sb } from '../../../backend.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { type ChurnAlert, panel } from '../../state.ts'

/** How long an alert is current, in ms. The check would have repeated an older one. */
const CURRENT = 7 * 86_400_000

/** The newest open alert of each trainee, by email. */
export const churn = reading(async ({ coachEmail }: typeof panel) =>
  mapAnswer(
    await sb
      .from('churn_alerts')
      .select()
      .eq('coach_email', coachEmail)
      .eq('status', 'new')
      .gt('created_at', new Date(Date.now() - CURRENT).toISOString())
      .order('created_at'), // the newest alert of each trainee wins
    (alerts): ReadonlyMap<string, ChurnAlert> => new Map(alerts.map((alert) => [alert.client_email, alert])),
  ),
)

export const churnAlertOf = (email: string): ChurnAlert | undefined => churn.of(panel)?.get(email)
