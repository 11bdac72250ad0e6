/** The coaches and their trainees. */
import type { Sql } from 'postgres'
import { calendarDay } from './days.ts'

/**
 * Inserts the coaches first, because the client row names one of them in coach_email. The helper
 * takes its column list from the first object, so a new coach needs the same four keys.
 */
export async function people(sql: Sql) {
  await sql`insert into coaches ${sql([
    { email: 'roni@example.test', name: 'רוני לביא', role: 'senior', phone: '052-5550101' },
    { email: 'amit@example.test', name: 'עמית ברק', role: 'regular', phone: '052-5550102' },
    { email: 'yael@example.test', name: 'יעל סגל', role: 'regular', phone: '052-5550103' },
    { email: 'noa@example.test', name: 'נועה שקד', role: 'pending', phone: '052-5550104' },
  ])}`
  // The coaching period runs from 48 days ago to 43 days ahead, 91 days in total, so it is under
  // way on whatever day this runs.
  await sql`insert into clients ${sql([
    {
      email: 'uri@example.test',
      name: 'אורי כהן',
      coach_email: 'roni@example.test',
      plan_type: 'ליווי 3 חודשים',
      coaching_start: calendarDay(-48),
      coaching_end: calendarDay(43),
    },
  ])}`
}
