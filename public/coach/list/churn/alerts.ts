/** Open alerts about trainees who may leave. A nightly check writes them. */
import { sb } from '../../../backend.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { type ChurnAlert, panel } from '../../state.ts'

/** The newest alert that the coach has answered on this page, by the trainee's email. Earlier ones wait for a new page. */
const answered = new Map<string, ChurnAlert>()
const isHidden = ({ client_email, created_at }: ChurnAlert): boolean =>
  Date.parse(created_at) <= Date.parse(answered.get(client_email)?.created_at ?? '')

/** The newest open alert of each trainee, by email. */
export const churn = reading(async ({ coachEmail }: typeof panel) =>
  mapAnswer(
    await sb
      .from('churn_alerts')
      .select()
      .eq('coach_email', coachEmail)
      .eq('status', 'new')
      .order('created_at'), // the newest alert of each trainee wins
    (alerts): ReadonlyMap<string, ChurnAlert> =>
      new Map(alerts.filter((alert) => !isHidden(alert)).map((alert) => [alert.client_email, alert])),
  ),
)

/** Hides an alert that the coach has answered, together with earlier ones about the same trainee. */
export function hideAlert(alert: ChurnAlert): void {
  answered.set(alert.client_email, alert)
  churn.change(panel, (alerts) => new Map([...alerts].filter(([, other]) => !isHidden(other))))
}

export const churnAlertOf = (email: string): ChurnAlert | undefined => churn.of(panel)?.get(email)
