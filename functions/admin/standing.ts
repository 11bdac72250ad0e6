/** What an address stands for in the system, and so whose account it is to manage. */
import type { Client } from '../../backend/client/client.ts'
import { dataOf } from '../function.ts'

export interface Standing {
  email: string
  /** The platform's owner. */
  isOwner: boolean
  coach: { role: string | null } | null
  trainee: { coach_email: string | null; studio_owner_email: string | null } | null
  /** Who appointed him a deputy. */
  seniors: { senior_email: string; active: boolean }[]
  studios: { studio_owner_email: string }[]
}

export async function standingOf(sb: Client, adminEmail: string, email: string): Promise<Standing> {
  const [coach, trainee, seniors, studios] = await Promise.all([
    dataOf(sb.from('coaches').select('role').eq('email', email).maybeOne()),
    dataOf(sb.from('clients').select('coach_email, studio_owner_email').eq('email', email).maybeOne()),
    dataOf(sb.from('coach_deputies').select('senior_email, active').eq('deputy_email', email)),
    dataOf(sb.from('studio_coaches').select('studio_owner_email').eq('coach_email', email)),
  ])
  return { email, isOwner: email === adminEmail, coach, trainee, seniors, studios }
}

export const canManage = ({ isOwner, coach }: Standing) =>
  isOwner || coach?.role === 'senior' || coach?.role === 'studio_owner'

/**
 * Is this his own trainee, or his studio's? A senior may write himself a trainee's row for any address, so the
 * row alone proves nothing: the accounts of the owner, of coaches and of those whom somebody else appointed are
 * not his to manage.
 */
export function ownsTrainee(caller: Standing, target: Standing): boolean {
  if (caller.isOwner) return true
  const isHimself = target.email === caller.email
  if (!isHimself && (target.isOwner || target.coach || worksForOthers(caller, target))) return false
  return [target.trainee?.coach_email, target.trainee?.studio_owner_email].includes(caller.email)
}

/** Is this a deputy whom he appointed, and who is nobody else's trainee, deputy or coach? */
export function ownsDeputy(caller: Standing, target: Standing): boolean {
  const { isOwner, coach, trainee, seniors } = target
  const isOnlyHis = (!trainee || trainee.coach_email === caller.email) && !worksForOthers(caller, target)
  return !isOwner && (!coach || coach.role === 'regular') && isOnlyHis && seniors.some(({ active }) => active)
}

const worksForOthers = ({ email }: Standing, { seniors, studios }: Standing) =>
  seniors.some(({ senior_email }) => senior_email !== email) ||
  studios.some(({ studio_owner_email }) => studio_owner_email !== email)

/** Does any row stand for this address already? Whoever moved to it would take that person's place. */
export const isKnown = ({ isOwner, coach, trainee, seniors, studios }: Standing) =>
  isOwner || coach !== null || trainee !== null || seniors.length > 0 || studios.length > 0
