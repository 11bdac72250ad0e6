/** How long somebody is coached: a period that ends, and is renewed. */
import { daysBetween, todayStr } from './calendar.ts'

interface Coached {
  client_type: string | null
  coaching_end: string
}

/** Trainees who only hold a studio's punch card pay for workouts, not for a period. Their row has dates all the same. */
export const hasPeriod = ({ client_type }: Pick<Coached, 'client_type'>): boolean => client_type !== 'studio'

/** Calendar days until the last one, which still counts: 0 on that day, below 0 afterwards. Null without a period. */
export const daysToEnd = (trainee: Coached, today = todayStr()): number | null =>
  hasPeriod(trainee) ? daysBetween(today, trainee.coaching_end) : null
