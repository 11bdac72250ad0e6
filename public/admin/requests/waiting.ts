/** Loads what waits for the owner: people who want to train without a coach, requests for credits, reports, orders. */
import type { Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { mapAnswer, reading } from '../../rows/reading.ts'
import { wholePage } from '../people.ts'
import { openOrders } from '../shop/open-orders.ts'

export type TokenRequest = Tables['token_requests']['row']
export type Freelancer = Pick<
  Tables['clients']['row'],
  | 'email'
  | 'name'
  | 'phone'
  | 'client_type'
  | 'coach_email'
  | 'freelancer_status'
  | 'pending_since'
  | 'freelancer_since'
  | 'tokens_balance'
  | 'waiver_signed_at'
  | 'waiver_version'
  | 'freelancer_plan'
>

/** Oldest first. */
export const tokenRequests = reading((_: typeof wholePage) =>
  sb.from('token_requests').select().eq('status', 'pending').order('created_at'),
)

/** Newest first. */
export const freelancers = reading((_: typeof wholePage) =>
  sb
    .from('clients')
    .select(
      'email,name,phone,client_type,coach_email,freelancer_status,pending_since,freelancer_since,tokens_balance,waiver_signed_at,waiver_version,freelancer_plan',
    )
    .any(['client_type', 'eq', 'freelancer'], ['freelancer_status', 'not', null])
    .order('pending_since', 'desc'),
)

export const reports = reading((_: typeof wholePage) =>
  sb.from('feed_reports').select().eq('status', 'open').order('created_at'),
)

/** The owner's own trainees, and self-serve ones, whose messages the owner hasn't read. */
export const unreadChats = reading(async (_: typeof wholePage) =>
  mapAnswer(await sb.rpc('unread_messages', {}), (all) => Object.keys(all as object).length),
)

/** Questionnaires whose payment nobody has verified yet. */
export const unverifiedForms = reading((_: typeof wholePage) =>
  sb.from('intake_forms').select('id').eq('payment_status', 'pending'),
)

export const isPending = ({ freelancer_status }: Freelancer): boolean => freelancer_status === 'pending'

export const waitingFreelancers = (): readonly Freelancer[] =>
  (freelancers.of(wholePage) ?? []).filter(isPending)

export const waitingRequests = (): number =>
  waitingFreelancers().length + (tokenRequests.of(wholePage)?.length ?? 0)

/** Counts each post once, however many people have reported it. */
export const reportedPosts = (): number =>
  new Set((reports.of(wholePage) ?? []).map(({ post_id }) => post_id)).size

export const waitingLists = [
  tokenRequests,
  freelancers,
  reports,
  openOrders,
  unreadChats,
  unverifiedForms,
] as const

export const readWaiting = (): Promise<unknown> =>
  Promise.all(waitingLists.map((list) => list.load(wholePage)))
