/** The studio owner's screen, with tabs for calendar, coaches and packages. */
import { html, type TemplateResult } from 'lit-html'
import { changed } from '../../ui/draw.ts'
import { countMark } from '../../ui/nav.ts'
import { tabs } from '../../ui/tabs.ts'
import { toast } from '../../ui/toast.ts'
import { goHome } from '../go-home.ts'
import { panel } from '../state.ts'
import { calendarView, showNextClass } from './calendar/view.ts'
import { classIn, openWeek, showDayOf, shownWeek, week } from './calendar/week.ts'
import { openSlotEditor } from './class/editor.ts'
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
  if (await openCalendar()) void showNextClass() // not awaited: there may be no next class, and the button would stay busy
}

/** Opens the calendar on a class's day, and the class itself. */
export async function openStudioClass(id: number, start: string): Promise<void> {
  showDayOf(start)
  if (!(await openCalendar())) return
  const of = shownWeek()
  // A week that was loaded before may not have the class yet, so this waits for the new answer.
  if (!(await week.whenKnown(of)) || shownWeek() !== of || !panel.screen) return
  const one = classIn(of, id)
  if (one) openSlotEditor(of, one)
  else toast('השיעור כבר נמחק')
}

/** Returns false if the coach stays on a card because of unsaved changes. */
async function openCalendar(): Promise<boolean> {
  if (!panel.isStudioOwner) return false
  tab = calendar
  void studioCoaches.load(studio)
  return openScreen({ view: studioView, load: () => tab.load() })
}

const studioView = (): TemplateResult => html`
  <div id="studio">
    <header class="row wrap">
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
