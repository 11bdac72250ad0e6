/** Returns the current day in Israel. Servers need it because their own clock runs in UTC. */
import { atNoon } from './calendar.ts'
import { onFirstUse } from './on-first-use.ts'
import { mondayOf } from './week.ts'

/** The Swedish locale formats dates as YYYY-MM-DD. The Canadian one doesn't in every version of the locale data. */
const israel = onFirstUse(() => new Intl.DateTimeFormat('sv-SE', { timeZone: 'Asia/Jerusalem' }))

export interface IsraelDay {
  /** "YYYY-MM-DD". */
  ymd: string
  /** 0 is Sunday, as in the tables. */
  dow: number
  /** The Monday that identifies the week of check-ins. */
  monday: string
}

export function israelToday(now = new Date()): IsraelDay {
  const ymd = israel().format(now)
  return { ymd, dow: atNoon(ymd).getDay(), monday: mondayOf(ymd) }
}
