/** What day it is in Israel, for servers, whose own clock shows universal time. */
import { _dnoon } from './calendar.ts'
import { onFirstUse } from './on-first-use.ts'
import { mondayOf } from './week.ts'

/** Sweden writes YYYY-MM-DD. Canada doesn't in every version of the language data. */
const israel = onFirstUse(() => new Intl.DateTimeFormat('sv-SE', { timeZone: 'Asia/Jerusalem' }))

export interface IsraelDay {
  /** "YYYY-MM-DD". */
  ymd: string
  /** 0 is Sunday, as in the tables. */
  dow: number
  /** The Monday that names the week of check-ins. */
  monday: string
}

export function israelToday(now = new Date()): IsraelDay {
  const ymd = israel().format(now)
  return { ymd, dow: _dnoon(ymd).getDay(), monday: mondayOf(ymd) }
}
