/** The tabs of the studio owner's screen. A new tab needs only a line here. Load rarely used ones with `later`. */
import { html } from 'lit-html'
import { countMark } from '../../ui/nav.ts'
import { calendarView } from './calendar/view.ts'
import { openWeek } from './calendar/week.ts'
import { loadCoachesTab } from './coaches/coaches.ts'
import { coachesView } from './coaches/view.ts'
import { loadStudioPackages } from './packages/packages.ts'
import { packagesView } from './packages/view.ts'
import { waitingOrders } from './waiting.ts'

export interface StudioTab {
  label: unknown
  view(): unknown
  /** Called when the tab opens, and when the user returns to the page: others may have booked or cancelled. */
  load?(): unknown
}

export const studioTabs: readonly StudioTab[] = [
  { label: '📅 יומן שיבוצים', view: calendarView, load: openWeek },
  { label: '👥 מאמנים', view: coachesView, load: loadCoachesTab },
  {
    get label() {
      return html`🎟️ חבילות<span class="only-desk"> ללקוחות</span> ${countMark(waitingOrders())}`
    },
    view: packagesView,
    load: loadStudioPackages,
  },
]
