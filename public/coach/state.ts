/** What the coach panel's features share while the page is open. What only one feature needs stands beside it. */
import type { Failure, Tables } from '../../backend/client/client.ts'
import { changed } from '../ui/draw.ts'

/** A trainee of the list; `_deputy` marks those whom a senior coach exposed to this one. */
export type Trainee = Tables['clients']['row'] & { _deputy?: true }
export type Package = Tables['client_packages']['row']
export type ChurnAlert = Tables['churn_alerts']['row']
export type Deputy = Tables['coach_deputies']['row']
/** What a deputy wants to change; the plan itself is read when somebody looks at it. */
export type Proposal = Omit<
  Tables['pending_changes']['row'],
  'payload' | 'note' | 'status' | 'decided_at' | 'senior_email'
>

/** Until something is read nothing is said about it, and a read that failed is no empty one. */
type Read = 'loading' | 'failed' | 'loaded'

export const panel = {
  /** The signed-in coach. */
  coachEmail: '',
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

  /** Whose deputy he is, and the trainees shown to him: read, and these in the list. */
  deputyRead: 'loading' as Read,
  /** Seniors whose active deputy this coach is, the trainees they exposed to him, and his own deputies. */
  iAmDeputyOf: [] as string[],
  myAssignedClients: [] as string[],
  myDeputies: [] as Deputy[],
  /** The deputies of each of his trainees; the first one is the treating deputy. */
  clientDeputyMap: new Map<string, string[]>(),
  /** What his deputies proposed and he has not decided, newest first. */
  pendingForMe: [] as Proposal[],

  /** His trainees and those exposed to him, sorted by name. */
  clients: [] as Trainee[],
  clientsRead: 'loading' as Read,
  /** Why the list could not be loaded the last time; those who were known stay in it. */
  clientsLoadError: null as Failure | null,
  /** Packages and debts. With the churn alerts a trainee's score is worked out from them. */
  moneyRead: 'loading' as Read,
  /** By trainee: his newest package, his approved debt, his unread messages. */
  clientPackageMap: new Map<string, Package>(),
  clientDebtMap: new Map<string, number>(),
  clientUnread: new Map<string, number>(),

  /** This opening of the lobby: each time the coach comes back, it reads anew what it shows. Null: it is not shown. */
  lobby: null as object | null,
  /** What fills the main area in place of lobby and card: the studio. */
  place: null as (() => unknown) | null,
  /** The trainee whose card is open; null in the lobby. */
  activeEmail: null as string | null,
}

export const traineeOf = (email: string): Trainee | undefined =>
  panel.clients.find((trainee) => trainee.email === email)

/** Rows are replaced, never edited in place: so what shows an unchanged one need not be drawn again. */
export function changeTrainee(email: string, change: Partial<Trainee>): void {
  panel.clients = panel.clients.map((trainee) =>
    trainee.email === email ? { ...trainee, ...change } : trainee,
  )
  changed()
}

/** What a trainee is called in lists and questions. */
export const nameOf = ({ name, email }: Pick<Trainee, 'name' | 'email'>): string => name?.trim() || email

/** Is this trainee his only because a senior coach exposed him? */
export const isDeputyFor = (email: string | null): boolean => !!email && traineeOf(email)?._deputy === true

/** He works for seniors alone, and has appointed nobody himself. */
export const isOnlyDeputy = (): boolean => panel.iAmDeputyOf.length > 0 && !panel.myDeputies.length

export const settlementTitle = () =>
  isOnlyDeputy() ? { icon: '💰', text: 'הרווחים שלי' } : { icon: '🤝', text: 'התחשבנות' }
