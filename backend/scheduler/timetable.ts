/** The timetable of scheduled jobs. All times are in UTC. */

/** An omitted part matches every value: `{ minute: 0 }` is every full hour, `{}` every minute. */
export interface Times {
  /** 0 is Sunday. */
  weekday?: number
  hour?: number
  minute?: number
}

/** Server functions, by name. Names without a function are skipped. */
export const functionJobs: Record<string, Times> = {
  autopilot: {},
  'studio-moved-up': {},
  'intake-mail': {},
  'studio-punch': { minute: 0 },
  'churn-check': { hour: 4, minute: 0 },
  'renewal-nudge': { hour: 5, minute: 0 }, // after the automatic renewals
  'lapsed-requests': { hour: 6, minute: 0 },
  'checkin-reminder': { hour: 6, minute: 0 },
}

/** Database procedures. */
export const procedureJobs: Record<string, Times & { procedure: string }> = {
  'auto-renewals': { hour: 3, minute: 10, procedure: 'run_auto_renewals' }, // no coach edits at this hour
  'weekly-weigh-ins': { weekday: 5, hour: 5, minute: 0, procedure: 'send_weekly_weigh_ins' }, // Friday morning in Israel
}

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** Returns the latest time, up to `now`, at which a job was due. */
export function lastDue({ weekday, hour, minute }: Times, now: Date): Date {
  if (minute === undefined) return new Date(Math.floor(now.getTime() / MINUTE) * MINUTE)
  const due = new Date(now)
  due.setUTCHours(hour ?? now.getUTCHours(), minute, 0, 0)
  if (due > now) due.setTime(due.getTime() - (hour === undefined ? HOUR : DAY))
  while (weekday !== undefined && due.getUTCDay() !== weekday) due.setTime(due.getTime() - DAY)
  return due
}
