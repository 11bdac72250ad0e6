/** The coaching period: a trainee is coached until an end date, and can renew. */
import { currentDay, daysBetween } from './calendar.ts'

/** What a trainee pays for. Only studio owners choose it; all other coaches' trainees have a period. */
export const CLIENT_TYPES = [
  ['coaching', 'ליווי (תקופה)'],
  ['studio', 'סטודיו (כרטיסייה)'],
  ['both', 'גם וגם'],
] as const

interface Coached {
  client_type: string | null
  coaching_end: string
}

/** False for trainees who only have a studio's punch card: they pay per workout. Ignore the dates in their row. */
export const hasPeriod = ({ client_type }: Pick<Coached, 'client_type'>): boolean => client_type !== 'studio'

/** Returns the days until the last day of coaching: 0 on that day, negative afterwards, null without a period. */
export const daysToEnd = (trainee: Coached, today = currentDay()): number | null =>
  hasPeriod(trainee) ? daysBetween(today, trainee.coaching_end) : null
