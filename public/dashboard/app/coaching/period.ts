/** How long the coaching runs, and what is locked when it has ended. */
import { isFrozen } from '../../../../domain/calendar.ts'
import { hasAutoRenewal, hasPeriod } from '../../../../domain/coaching-period.ts'
import { hasLapsed } from '../../../../domain/self-serve.ts'
import { settings } from '../../../settings.ts'
import { coachFrozenReason, coachRow, hasCoach, isSelfServe } from '../../coach.ts'
import { app, type Coach, type Trainee } from '../../state.ts'

type Period = Pick<Trainee, 'coaching_start' | 'coaching_end'>

const DAY = 86_400_000

/** Returns the days left, negative after the end. The period ends at 00:00 UTC of its last date. */
export const daysLeft = ({ coaching_end }: Pick<Period, 'coaching_end'>, now = Date.now()): number =>
  Math.ceil((Date.parse(coaching_end.slice(0, 10)) - now) / DAY)

/** Returns the length of the period in days, at least 1. */
export const daysInAll = ({ coaching_start, coaching_end }: Period): number =>
  Math.max(
    1,
    Math.ceil((Date.parse(coaching_end.slice(0, 10)) - Date.parse(coaching_start.slice(0, 10))) / DAY),
  )

export const isLastWeek = (days: number): boolean => days <= 7

export const coachingIsFrozen = (): boolean => !!coachFrozenReason() || isFrozen(app.clientData?.frozen_until)

function hasEnded(): boolean {
  const trainee = app.clientData
  return !!trainee && hasPeriod(trainee) && daysLeft(trainee) <= 0
}

/** The words for the trainee's period. Self-serve trainees have no coaching, so their texts mention a track. */
export function periodWords() {
  const name = isSelfServe() ? 'מסלול' : 'ליווי'
  return { name, the: `ה${name}`, forThe: `ל${name}`, renew: `חדש ${name}`, toRenewal: `לחידוש ה${name}` }
}

type Renewing = Pick<Trainee, 'auto_renew' | 'plan_type' | 'frozen_until' | 'coach_email'>

/**
 * Returns whether coaching goes on after a period. Must follow the same rule as the nightly renewal job, except that nobody is
 * locked out by mistake: a coach who hasn't loaded yet (undefined) counts as approved, and a period that was over when the
 * trainee was added counts too, although the nights don't renew it. The coach is asked to enter the running one.
 */
export function renewsByItself(trainee: Renewing, coach: Pick<Coach, 'role'> | null | undefined): boolean {
  if (!hasAutoRenewal(trainee) || isFrozen(trainee.frozen_until)) return false
  return coach === null ? trainee.coach_email === settings.adminEmail : coach?.role !== 'pending'
}

const goesOn = (): boolean => hasEnded() && renewsByItself(app.clientData!, coachRow.of(app))

/** True when the period has ended and the nightly job will start the next one. */
export const isRenewing = (): boolean => goesOn() && !app.clientData!.was_over

/** True while the coach still has to enter the running period of a new trainee: the dates are those of a past one. */
export const awaitsPeriod = (): boolean => goesOn() && app.clientData!.was_over

/** True when there is somebody to renew with: the trainee's coach, or the self-serve track. */
export const mayRenew = (): boolean => hasCoach() || isSelfServe()

/** True while a request for a self-serve track, or for its renewal, awaits the platform owner's answer. */
export function hasAskedForTrack(): boolean {
  const trainee = app.clientData
  if (trainee?.freelancer_status !== 'pending' || hasLapsed(trainee)) return false
  return isSelfServe() || mayAskForTrack()
}

/** True while the plan and the nutrition tab are locked, until the trainee renews. */
export const contentIsLocked = (): boolean => hasEnded() && !goesOn()

/**
 * True for people who can ask for a self-serve track: they have no coach, or their coaching is over, or they are the platform
 * owner's trainees and had a track. The database has the same rule: `private.may_ask_for_track`.
 */
export function mayAskForTrack(): boolean {
  const trainee = app.clientData
  if (!trainee || trainee.is_asked || isSelfServe()) return false
  const hadTrack = !!trainee.freelancer_since && trainee.coach_email === settings.adminEmail
  return hadTrack || !hasCoach() || contentIsLocked()
}

/**
 * True for people without a coach who can ask for a self-serve track. The rows of those who had one may still name the platform's
 * owner, but without a period.
 */
export const isOnOwn = (): boolean => mayAskForTrack() && !(hasCoach() && hasPeriod(app.clientData!))

/**
 * True for people to whom the app shows the self-serve track. It doesn't invite coaches' trainees away: they ask at `/join/`, and
 * see only their own waiting request.
 */
export const showsTrack = (): boolean => isOnOwn() || (!isSelfServe() && hasAskedForTrack())
