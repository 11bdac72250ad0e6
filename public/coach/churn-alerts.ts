/** Open alerts about trainees who may leave. A nightly check writes them, and updates them while the silence lasts. */
import { sb } from '../backend.ts'
import { mapAnswer, reading } from '../rows/reading.ts'
import { type ChurnAlert, panel } from './state.ts'

/** The ids of alerts that the coach has answered on this page. */
const answered = new Set<number>()

/** Each trainee's open alert, by email. */
export const churn = reading(async ({ coachEmail }: typeof panel) =>
  mapAnswer(
    await sb.from('churn_alerts').select().eq('coach_email', coachEmail).eq('status', 'new').order('id'),
    (alerts): ReadonlyMap<string, ChurnAlert> =>
      new Map(alerts.filter(({ id }) => !answered.has(id)).map((alert) => [alert.client_email, alert])),
  ),
)

export function hideAlert({ id }: ChurnAlert): void {
  answered.add(id)
  churn.change(panel, (alerts) => new Map([...alerts].filter(([, alert]) => alert.id !== id)))
}

export const churnAlertOf = (email: string): ChurnAlert | undefined => churn.of(panel)?.get(email)
