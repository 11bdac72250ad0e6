/** The studio owner's screen, with tabs for calendar, coaches and packages. */
import { html, type TemplateResult } from 'lit-html'
import { changed } from '../../ui/draw.ts'
import { countMark } from '../../ui/nav.ts'
import { tabs } from '../../ui/tabs.ts'
import { goHome } from '../go-home.ts'
import { panel } from '../state.ts'
import { calendarView, showNextClass } from './calendar/view.ts'
import { openWeek } from './calendar/week.ts'
import { coachesView, loadCoachesTab } from './coaches/coaches.ts'
import { openScreen } from './open-screen.ts'
import { membersView } from './packages/members.ts'
import { loadStudioPackages, packagesView } from './packages/packages.ts'
import { studio, studioCoaches, studioRow, waitingOrders } from './studio.ts'
import './studio.css'

const calendar = { view: calendarView, load: openWeek }
const coaches = { view: coachesView, load: loadCoachesTab }
const packages = { view: () => [packagesView(), membersView()], load: loadStudioPackages }

let tab: { view(): unknown; load(): unknown } = calendar

export async function openStudioView(): Promise<void> {
  if (!panel.isStudioOwner) return
  tab = calendar
  void studioCoaches.load(studio)
  if (!(await openScreen({ view: studioView, load: () => tab.load() }))) return
  void showNextClass() // not awaited: there may be no next class, and the button would stay busy
}

const studioView = (): TemplateResult => html`
  <div id="studio">
    <header class="row">
      <h1 class="grow" tabindex="-1">🏢 ${studioRow.of(studio)?.name || 'הסטודיו שלי'}</h1>
      <button class="button bare" @click=${goHome}>→ חזרה לפאנל</button>
    </header>
    ${tabs({
      label: 'הסטודיו',
      chosen: tab,
      choices: [
        [calendar, '📅 יומן שיבוצים'],
        [coaches, '👥 מאמנים'],
        [packages, html`🎟️ חבילות<span class="only-desk"> ללקוחות</span> ${countMark(waitingOrders())}`],
      ],
      choose(next) {
        tab = next
        void tab.load()
        changed()
      },
    })}
    ${tab.view()}
  </div>`
