/** Who is whose deputy, and which trainees a senior exposed. The list of trainees depends on it. */
import type { Answer } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { reading, together } from '../../../session/reading.ts'
import { listExposed } from '../../list/trainees/trainees.ts'
import { type Proposal, panel } from '../../state.ts'

/** What the panel knows by heart: of all that is asked the newest answer counts, and a failure leaves what was known. */
function learnt<Data>(ask: () => Promise<Answer<Data>>, learn: (data: Data) => void) {
  let asked = 0
  return reading(async (_: typeof panel) => {
    const turn = ++asked
    const answer = await ask()
    if (turn === asked && !answer.error) learn(answer.data)
    return answer
  })
}

/** Whose deputy he is. */
const seniors = learnt(
  async () => {
    const me = panel.coachEmail
    const answer = await together({
      seniors: sb.from('coach_deputies').select('senior_email').eq('deputy_email', me).eq('active', true),
      exposed: sb.from('client_deputies').select('client_email,senior_email').eq('deputy_email', me),
    })
    panel.deputyRead = answer.error ? 'failed' : 'loaded'
    return answer
  },
  ({ seniors, exposed }) => {
    panel.iAmDeputyOf = seniors.map(({ senior_email }) => senior_email)
    // An exposure counts only while the senior's appointment is active.
    const shown = exposed.filter(({ senior_email }) => panel.iAmDeputyOf.includes(senior_email))
    panel.myAssignedClients = [...new Set(shown.map(({ client_email }) => client_email))]
    listExposed()
  },
)

/** Who are his, whom they see, and what they propose. */
const team = learnt(
  () => {
    const me = panel.coachEmail
    return together({
      deputies: sb.from('coach_deputies').select().eq('senior_email', me).order('created_at'),
      exposed: sb
        .from('client_deputies')
        .select('client_email,deputy_email')
        .eq('senior_email', me)
        .order('created_at'),
      proposals: sb
        .from('pending_changes')
        .select('id,deputy_email,client_email,kind,summary,created_at')
        .eq('senior_email', me)
        .eq('status', 'pending')
        .order('created_at', 'desc')
        .order('id', 'desc'),
    })
  },
  ({ deputies, exposed, proposals }) => {
    panel.myDeputies = deputies
    panel.pendingForMe = proposals
    panel.clientDeputyMap = new Map()
    for (const { client_email, deputy_email } of exposed) {
      panel.clientDeputyMap.set(client_email, [
        ...(panel.clientDeputyMap.get(client_email) ?? []),
        deputy_email,
      ])
    }
  },
)

/** Never fails: what can't be read leaves what was known, and at the start deputy mode off. */
export async function loadDeputyState(): Promise<void> {
  await Promise.all([seniors.load(panel), team.load(panel)])
}

/** Trainees of others may be missing in his list. It is always in sight, and so completes itself when the line is back. */
export const exposedAreMissing = (): boolean => !!seniors.failure(panel)

/** What his deputies proposed, for the bar that is always in sight. */
export const proposalsForMe = (): readonly Proposal[] => (team.of(panel) ? panel.pendingForMe : [])

/** What a senior's screens show of his deputies, once it is known: nobody takes a dead line for an empty team. */
export const teamView = (show: () => unknown): unknown => team.view(panel, 'הסגנים לא נטענו', show, 3)
