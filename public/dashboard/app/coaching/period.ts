/** How long his coaching runs, and what its end closes. */
import { isFrozen } from '../../../../domain/calendar.ts'
import { hasPeriod } from '../../../../domain/coaching-period.ts'
import { planMonths } from '../../../../domain/prices.ts'
import { settings } from '../../../settings.ts'
import { app, type Coach, type Trainee } from '../../state.ts'
import { buildsForHimself, coachRow, hasCoach } from './coach.ts'

type Period = Pick<Trainee, 'coaching_start' | 'coaching_end'>

const DAY = 86_400_000

/** It ends at 00:00 UTC of its last date, so that date counts as ended already. Below 0 once it has passed. */
export const daysLeft = ({ coaching_end }: Pick<Period, 'coaching_end'>, now = Date.now()): number =>
  Math.ceil((Date.parse(coaching_end.slice(0, 10)) - now) / DAY)

/** All its days; at least one. */
export const daysInAll = ({ coaching_start, coaching_end }: Period): number =>
  Math.max(
    1,
    Math.ceil((Date.parse(coaching_end.slice(0, 10)) - Date.parse(coaching_start.slice(0, 10))) / DAY),
  )

export const isLastWeek = (days: number): boolean => days <= 7

/** Has the period run out? */
function hasEnded(): boolean {
  const trainee = app.clientData
  return !!trainee && hasPeriod(trainee) && daysLeft(trainee) <= 0
}

/** What runs and is renewed. Trainees who build for themselves read of no coaching. */
export const periodWords = () =>
  buildsForHimself()
    ? { the: 'המסלול', forThe: 'למסלול', renew: 'חדש מסלול', toRenewal: 'לחידוש המסלול' }
    : { the: 'הליווי', forThe: 'לליווי', renew: 'חדש ליווי', toRenewal: 'לחידוש הליווי' }

type Renewing = Pick<Trainee, 'auto_renew' | 'plan_type' | 'frozen_until' | 'coach_email'>

/** Asks what the nightly job asks. Until the coach is known (undefined), nobody is locked out. */
export function renewsByItself(trainee: Renewing, coach: Pick<Coach, 'role'> | null | undefined): boolean {
  const { auto_renew, plan_type, frozen_until, coach_email } = trainee
  if (!auto_renew || !planMonths(plan_type) || isFrozen(frozen_until)) return false
  return coach === null ? coach_email === settings.adminEmail : coach?.role !== 'pending'
}

/** The period has run out, and the next night begins another one. */
export const isRenewing = (): boolean => hasEnded() && renewsByItself(app.clientData!, coachRow.of(app))

/** Somebody offers what comes next: the trainee's coach, or the self-serve track. */
export const mayRenew = (): boolean => hasCoach() || buildsForHimself()

/** The platform's owner hasn't answered yet. */
export const hasAskedToRenew = (): boolean =>
  buildsForHimself() && app.clientData?.freelancer_status === 'pending'

/** The plan and the nutrition tab stay closed until the trainee renews. */
export const contentIsLocked = (): boolean => hasEnded() && !isRenewing()
