/** State that the coach panel's features share while the page is open. Other state stays with its feature. */
import type { Answer, Tables } from '../../backend/client/client.ts'
import { isOpenRequest } from '../../domain/self-serve.ts'
import { sb } from '../backend.ts'
import { mapAnswer, reading } from '../rows/reading.ts'
import { settings } from '../settings.ts'
import type { Person } from '../shared/libraries/files.ts'
import { byClientName } from '../shared/profile/order.ts'
import { memoized } from '../ui/records.ts'

/** A trainee on the list. `isSharedBySenior` marks those whom a senior coach has shown to this coach. */
export type Trainee = Tables['clients']['row'] & { isSharedBySenior?: true }
export type Package = Tables['client_packages']['row']
export type ChurnAlert = Tables['churn_alerts']['row']
export type Deputy = Tables['coach_deputies']['row']
/** A deputy's proposed change. The proposed plan loads only when somebody opens it. */
export type Proposal = Omit<
  Tables['pending_changes']['row'],
  'payload' | 'note' | 'status' | 'charges' | 'decided_at' | 'senior_email' | 'is_new'
>

interface Coach {
  coachEmail: string
  askTeam(email: string): PromiseLike<Answer<unknown>>
}

/**
 * The coach's own trainees, sorted by name. The platform's owner doesn't see people here who have only applied for the
 * self-serve track: they wait in the console.
 */
export const ownTrainees = reading(async ({ coachEmail }: Coach) =>
  mapAnswer(
    await sb.from('clients').select().eq('coach_email', coachEmail).order('created_at'),
    (trainees): readonly Trainee[] =>
      trainees.filter((trainee) => !isOpenRequest(trainee, settings.adminEmail)).sort(byClientName),
  ),
)

/** The database's answer to `own_team`. */
interface Team {
  seniors: string[]
  /** Senior coaches who have asked this coach to be their deputy. */
  asking: { email: string; name: string }[]
  trainees: Trainee[]
  deputies: Deputy[]
  shown: { client_email: string; deputy_email: string }[]
  proposals: Proposal[]
  /** The deputy of each pair that still owes each other money: this coach, or a deputy who may have been removed. */
  unsettled: string[]
}

/** The coach's team: their senior coaches and the trainees whom these show, or their deputies and the proposals. */
export const team = reading(async ({ coachEmail, askTeam }: Coach) =>
  mapAnswer(await askTeam(coachEmail), (found) => {
    const { trainees, shown, ...rest } = found as Team
    const clientDeputyMap = new Map<string, readonly string[]>()
    for (const { client_email, deputy_email } of shown)
      clientDeputyMap.set(client_email, [...(clientDeputyMap.get(client_email) ?? []), deputy_email])
    return {
      ...rest,
      trainees: trainees.map((trainee) => ({ ...trainee, isSharedBySenior: true })) as readonly Trainee[],
      clientDeputyMap: clientDeputyMap as ReadonlyMap<string, readonly string[]>,
    }
  }),
)

export const panel = {
  /** The signed-in coach. */
  coachEmail: '',
  /** Loads the team. The panel's start replaces this with a request that was already sent. */
  askTeam: (_email: string): PromiseLike<Answer<unknown>> => sb.rpc('own_team'),
  coachName: '',
  coachPhone: null as string | null,
  coachRole: 'regular',
  isStudioOwner: false,
  canEdit: false,
  /** The coach is a trainee too, and can switch to the trainee app. */
  isAlsoTrainee: false,
  /** The coach's price list: the price of the whole package by plan type. */
  coachPlanPrices: {} as Record<string, number>,
  /** The business number on receipts. Empty until the coach has entered it. */
  coachBizNumber: '',

  /** The senior coaches whose active deputy this coach is. */
  get seniorCoaches(): readonly string[] {
    return team.of(panel)?.seniors ?? []
  },
  /** The coach may not edit, and isn't a deputy who could propose changes either. False until the team has loaded. */
  get isViewOnly(): boolean {
    return !!team.of(panel) && !panel.canEdit && !panel.seniorCoaches.length
  },
  /** The coach's own deputies. */
  get myDeputies(): readonly Deputy[] {
    return team.of(panel)?.deputies ?? []
  },
  /** Their proposals that the coach hasn't decided on yet, newest first. */
  get pendingForMe(): readonly Proposal[] {
    return team.of(panel)?.proposals ?? []
  },

  get unsettled(): readonly string[] {
    return team.of(panel)?.unsettled ?? []
  },

  /** The coach's own trainees and those shown by senior coaches, sorted by name. */
  get clients(): readonly Trainee[] {
    return inOneList(ownTrainees.of(panel) ?? NOBODY, team.of(panel)?.trainees ?? NOBODY)
  },

  /** Why the list failed to load or to reload. */
  get clientsLoadError() {
    return ownTrainees.lastFailure(panel)
  },
  /** The emails of the trainees whom senior coaches show to this coach. */
  get myAssignedClients(): readonly string[] {
    return (team.of(panel)?.trainees ?? NOBODY).map(({ email }) => email)
  },

  /** The current opening of the lobby: a new object each time, so that its sections load again. Null when hidden. */
  lobby: null as object | null,
  /** Renders a screen that replaces the lobby and the card: the studio. */
  screen: null as (() => unknown) | null,
  /** The email of the trainee whose card is open. Null in the lobby. */
  activeEmail: null as string | null,
}

/** The person whose own videos and foods are in the panel's libraries. */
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

/** Whether the list of trainees is known. A coach without their own trainees may still have some as a deputy. */
export const knowsTrainees = (): boolean =>
  !!ownTrainees.of(panel) && (panel.clients.length > 0 || !!team.of(panel))

export const traineeOf = (email: string): Trainee | undefined =>
  panel.clients.find((trainee) => trainee.email === email)

/** How notices to a trainee name the coach. Self-serve trainees have none: the platform's owner writes to them. */
export const coachNameFor = (email: string): string =>
  traineeOf(email)?.client_type === 'freelancer' ? 'מנהל המערכת' : 'המאמן'

/** Replaces the trainee's row instead of changing it, so that views of unchanged rows don't have to render again. */
export function changeTrainee(email: string, change: Partial<Trainee>): void {
  const next = (trainees: readonly Trainee[]) =>
    trainees.map((trainee) => (trainee.email === email ? { ...trainee, ...change } : trainee))
  if (isDeputyFor(email)) team.change(panel, (known) => ({ ...known, trainees: next(known.trainees) }))
  else ownTrainees.change(panel, next)
}

/** Whether the trainee is on the list only because a senior coach shows them to this coach. */
export const isDeputyFor = (email: string | null): boolean =>
  !!email && traineeOf(email)?.isSharedBySenior === true

/** Whether the coach only works as a deputy. Their role allows them no trainees and no deputies of their own. */
export const isOnlyDeputy = (): boolean => panel.seniorCoaches.length > 0 && !panel.canEdit

/** Whether there is money between this coach and a deputy or senior coach, or will be. */
export const hasSettlement = (): boolean =>
  panel.seniorCoaches.length > 0 ||
  panel.myDeputies.some(({ active }) => active) ||
  panel.unsettled.length > 0

/** Whether the coach only earns shares, and pays none to deputies. */
export const onlyEarns = (): boolean =>
  !panel.myDeputies.length && panel.unsettled.every((deputy) => deputy === panel.coachEmail)

export const settlementTitle = () =>
  onlyEarns() ? { icon: '💰', text: 'הרווחים שלי' } : { icon: '🤝', text: 'התחשבנות' }
