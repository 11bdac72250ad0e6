/** The open alerts of trainees who may leave. A nightly check writes them. */
import { sb } from '../../../backend.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { isPassing } from '../../../session/once.ts'
import { changed } from '../../../ui/draw.ts'
import { panel } from '../../state.ts'

/** Fills `panel.churnAlerts` with the newest open alert of each trainee. */
export async function loadChurnAlerts(): Promise<void> {
  const { data, error } = await sb
    .from('churn_alerts')
    .select()
    .eq('coach_email', panel.coachEmail)
    .eq('status', 'new')
    .order('created_at') // of a trainee's alerts the last one stays
  if (data) panel.churnAlerts = new Map(data.map((alert) => [alert.client_email, alert]))
  if (data) panel.churnRead = 'loaded'
  else if (panel.churnRead === 'loading') panel.churnRead = 'failed'
  if (error && isPassing(error)) whenLineIsBack(loadChurnAlerts)
  changed()
}
