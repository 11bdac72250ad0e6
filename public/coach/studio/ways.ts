/** The tabs of the owner's studio: what exists. Whoever brings one adds its line; what is opened rarely comes `later`. */
import { calendarView } from './calendar/view.ts'
import { openWeek } from './calendar/week.ts'

export interface Way {
  id: string
  label: unknown
  view(): unknown
  /** When it is opened, and when the page is looked at again: meanwhile others have booked and cancelled. */
  load?(): unknown
}

export const ways: readonly Way[] = [
  { id: 'calendar', label: '📅 יומן שיבוצים', view: calendarView, load: openWeek },
]
