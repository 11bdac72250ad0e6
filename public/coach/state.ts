/** What the coach panel's features share while the page is open. What only one feature needs stands beside it. */
import type { Answer, Tables } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { made, reading } from '../rows/reading.ts'
import type { Person } from '../shared/libraries/files.ts'
import { byClientName } from '../shared/profile/order.ts'
import { memoized } from '../ui/records.ts'

/** A trainee of the list; `_deputy` marks those whom a senior coach exposed to this one. */
export type Trainee = Tables['clients']['row'] & { _deputy?: true }
export type Package = Tables['client_packages']['row']
export type ChurnAlert = Tables['churn_alerts']['row']
export type Deputy = Tables['coach_deputies']['row']
/** What a deputy wants to change; the plan itself is read when somebody looks at it. */
export type Proposal = Omit<
  Tables['pending_changes']['row'],
  'payload' | 'note' | 'status' | 'charges' | 'entry' | 'decided_at' | 'senior_email'
>

interface Coach {
  coachEmail: string
  askTeam(email: string): Promise<Answer<unknown>>
}

/** His own trainees, by name. */
export const ownTrainees = reading(async ({ coachEmail }: Coach) =>
  made(
    await sb.from('clients').select().eq('coach_email', coachEmail).order('created_at'),
    (trainees): readonly Trainee[] => trainees.sort(byClientName),
  ),
)

/** As the database tells it. */
interface Team {
  seniors: string[]
  /** Who asks him to be their deputy. */
  asking: { email: string; name: string }[]
  trainees: Trainee[]
  deputies: Deputy[]
  shown: { client_email: string; deputy_email: string }[]
  proposals: Proposal[]
}

/**
 * With whom he works: whose active deputy he is and which trainees these seniors show him; who his own deputies are, whom
 * they see, and what they propose.
 */
export const team = reading(async ({ coachEmail, askTeam }: Coach) =>
  made(await askTeam(coachEmail), (found) => {
    const { trainees, shown, ...rest } = found as Team
    const clientDeputyMap = new Map<string, readonly string[]>()
    for (const { client_email, deputy_email } of shown)
      clientDeputyMap.set(client_email, [...(clientDeputyMap.get(client_email) ?? []), deputy_email])
    return {
      ...rest,
      trainees: trainees.map((trainee) => ({ ...trainee, _deputy: true })) as readonly Trainee[],
      clientDeputyMap: clientDeputyMap as ReadonlyMap<string, readonly string[]>,
    }
  }),
)

export const panel = {
  /** The signed-in coach. */
  coachEmail: '',
  /** The panel's start puts a question here that is on its way already. */
  askTeam: (_email: string) => sb.rpc('own_team'),
  coachName: '',
  coachPhone: null as string | null,
  coachRole: 'regular',
  isStudioOwner: false,
  canEdit: false,
  /** He may look only, and no senior's trainee waits for his proposals. */
  isViewOnly: false,
  /** He trains as well, and may change over to his own app. */
  isAlsoTrainee: false,
  /** His price list: plan type to the price of the whole package. */
  coachPlanPrices: {} as Record<string, number>,
  /** Of his business, as receipts print it; empty until he has filled in its details. */
  coachBizNumber: '',

  /** Seniors whose active deputy he is. */
  get iAmDeputyOf(): readonly string[] {
    return team.of(panel)?.seniors ?? []
  },
  /** His own deputies. */
  get myDeputies(): readonly Deputy[] {
    return team.of(panel)?.deputies ?? []
  },
  /** What they proposed and he has not decided, newest first. */
  get pendingForMe(): readonly Proposal[] {
    return team.of(panel)?.proposals ?? []
  },

  /** His trainees and those shown to him, sorted by name. */
  get clients(): readonly Trainee[] {
    return inOneList(ownTrainees.of(panel) ?? NOBODY, team.of(panel)?.trainees ?? NOBODY)
  },

  /** Why the list could not be read, or not read anew. */
  get clientsLoadError() {
    return ownTrainees.trouble(panel)
  },
  /** Whom his seniors show him. */
  get myAssignedClients(): readonly string[] {
    return (team.of(panel)?.trainees ?? NOBODY).map(({ email }) => email)
  },

  /** This opening of the lobby: each time the coach comes back, it reads anew what it shows. Null: it is not shown. */
  lobby: null as object | null,
  /** What fills the main area in place of lobby and card: the studio. */
  place: null as (() => unknown) | null,
  /** The trainee whose card is open; null in the lobby. */
  activeEmail: null as string | null,
}

/** Whose own films and foods stand in the panel's libraries. */
export const me: Person = {
  get email() {
    return panel.coachEmail
  },
}

const NOBODY: readonly Trainee[] = []

const inOneList = memoized((own: readonly Trainee[], shown: readonly Trainee[]): readonly Trainee[] => {
  const known = new Set(own.map(({ email }) => email))
  const others = shown.filter(({ email }) => !known.has(email))
  return others.length ? [...own, ...others].sort(byClientName) : own
})

/** Is it known who is in his list? Without trainees of his own those shown to him are all of it. */
export const knowsTrainees = (): boolean =>
  !!ownTrainees.of(panel) && (panel.clients.length > 0 || !!team.of(panel))

export const traineeOf = (email: string): Trainee | undefined =>
  panel.clients.find((trainee) => trainee.email === email)

/** Rows are replaced, never edited in place: so what shows an unchanged one need not be drawn again. */
export function changeTrainee(email: string, change: Partial<Trainee>): void {
  const next = (trainees: readonly Trainee[]) =>
    trainees.map((trainee) => (trainee.email === email ? { ...trainee, ...change } : trainee))
  if (isDeputyFor(email)) team.change(panel, (known) => ({ ...known, trainees: next(known.trainees) }))
  else ownTrainees.change(panel, next)
}

/** Is this trainee his only because a senior coach exposed him? */
export const isDeputyFor = (email: string | null): boolean => !!email && traineeOf(email)?._deputy === true

/** He works for seniors alone, and has appointed nobody himself. */
export const isOnlyDeputy = (): boolean => panel.iAmDeputyOf.length > 0 && !panel.myDeputies.length

export const settlementTitle = () =>
  isOnlyDeputy() ? { icon: '💰', text: 'הרווחים שלי' } : { icon: '🤝', text: 'התחשבנות' }
