/** The tabs of the owner's studio: what exists. Whoever brings one adds its line; what is opened rarely comes `later`. */
import { html } from 'lit-html'
import { calendarView } from './calendar/view.ts'
import { openWeek } from './calendar/week.ts'
import { loadCoachesTab } from './coaches/coaches.ts'
import { coachesView } from './coaches/view.ts'
import { loadStudioPackages } from './packages/packages.ts'
import { packagesView } from './packages/view.ts'

export interface Way {
  id: string
  label: unknown
  view(): unknown
  /** When it is opened, and when the page is looked at again: meanwhile others have booked and cancelled. */
  load?(): unknown
}

export const ways: readonly Way[] = [
  { id: 'calendar', label: '📅 יומן שיבוצים', view: calendarView, load: openWeek },
  { id: 'coaches', label: '👥 מאמנים', view: coachesView, load: loadCoachesTab },
  {
    id: 'packages',
    label: html`🎟️ חבילות<span class="only-desk"> ללקוחות</span>`,
    view: packagesView,
    load: loadStudioPackages,
  },
]
