/** What the coach panel's features share while the page is open. What only one feature needs stands beside it. */
import type { Tables } from '../../backend/client/client.ts'

/** A trainee of the list; `_deputy` marks those whom a senior coach exposed to this one. */
export type Trainee = Tables['clients']['row'] & { _deputy?: true }
export type Package = Tables['client_packages']['row']

export const panel = {
  /** The signed-in coach. */
  coachEmail: '',
  coachName: '',
  coachPhone: null as string | null,
  coachRole: 'regular',
  isStudioOwner: false,
  canEdit: false,
  /** The page serves a self-serve trainee who edits his own plan and menu. */
  selfMode: false,

  /** Seniors whose active deputy this coach is, the trainees they exposed to him, and his own deputies. */
  iAmDeputyOf: [] as string[],
  myAssignedClients: [] as string[],
  myDeputies: [] as string[],

  clients: [] as Trainee[],
  /** The trainee whose card is open; null in the lobby. */
  activeEmail: null as string | null,
}

export const traineeOf = (email: string): Trainee | undefined =>
  panel.clients.find((trainee) => trainee.email === email)

export const isDeputyFor = (email: string | null): boolean =>
  email !== null && panel.myAssignedClients.includes(email)
