/** Who is whose deputy, and which trainees a senior exposed. The list of trainees depends on it. */
import { sb } from '../../../backend.ts'
import { changed } from '../../../ui/draw.ts'
import { loadFailed, skeleton } from '../../../ui/loading.ts'
import { panel } from '../../state.ts'

/** Never fails: what can't be read leaves what was known, and at the start deputy mode off. */
export async function loadDeputyState(): Promise<void> {
  const me = panel.coachEmail
  const [deputies, seniors, exposedToMe, exposedByMe, proposals] = await Promise.all([
    sb.from('coach_deputies').select().eq('senior_email', me).order('created_at'),
    sb.from('coach_deputies').select('senior_email').eq('deputy_email', me).eq('active', true),
    sb.from('client_deputies').select('client_email,senior_email').eq('deputy_email', me),
    sb.from('client_deputies').select('client_email,deputy_email').eq('senior_email', me).order('created_at'),
    sb
      .from('pending_changes')
      .select('id,deputy_email,client_email,kind,summary,created_at')
      .eq('senior_email', me)
      .eq('status', 'pending')
      .order('created_at', 'desc'),
  ])
  panel.deputyRead = seniors.error || exposedToMe.error ? 'failed' : 'loaded'
  if (!seniors.error && !exposedToMe.error) {
    panel.iAmDeputyOf = seniors.data.map(({ senior_email }) => senior_email)
    // An exposure counts only while the senior's appointment is active.
    const exposed = exposedToMe.data.filter(({ senior_email }) => panel.iAmDeputyOf.includes(senior_email))
    panel.myAssignedClients = [...new Set(exposed.map(({ client_email }) => client_email))]
  }
  if (!deputies.error && !exposedByMe.error && !proposals.error) {
    panel.teamRead = 'loaded'
    panel.myDeputies = deputies.data
    panel.pendingForMe = proposals.data
    panel.clientDeputyMap = new Map()
    for (const { client_email, deputy_email } of exposedByMe.data) {
      panel.clientDeputyMap.set(client_email, [
        ...(panel.clientDeputyMap.get(client_email) ?? []),
        deputy_email,
      ])
    }
  } else if (panel.teamRead !== 'loaded') panel.teamRead = 'failed'
  changed()
}

/** What a senior's screens show of his deputies, once it is known: nobody takes a dead line for an empty team. */
export const teamView = (show: () => unknown): unknown =>
  panel.teamRead === 'loaded'
    ? show()
    : panel.teamRead === 'failed'
      ? loadFailed(loadDeputyState, 'הסגנים לא נטענו')
      : skeleton(3)
