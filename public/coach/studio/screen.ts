/** The studio owner's screen, with tabs for calendar, coaches and packages. It replaces the lobby or an open card. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { changed, redraw } from '../../ui/draw.ts'
import { tabs } from '../../ui/tabs.ts'
import { showScreen } from '../card.ts'
import { goHome, noteLobbyScroll } from '../go-home.ts'
import { rememberOpenClient } from '../last-open.ts'
import { mayLeaveCard } from '../select-client.ts'
import { panel } from '../state.ts'
import { showNextClass } from './calendar/view.ts'
import { studio, studioCoaches, studioRow } from './studio.ts'
import './studio.css'
import { type StudioTab, studioTabs } from './tabs.ts'

let tab: StudioTab = studioTabs[0]!

export async function openStudioView(): Promise<void> {
  if (!panel.isStudioOwner || !(await mayLeaveCard())) return
  noteLobbyScroll()
  rememberOpenClient(null)
  showScreen(studioView, goHome)
  void studioCoaches.load(studio)
  openTab(studioTabs[0]!)
  redraw()
  scrollTo({ top: 0, behavior: 'instant' })
  document.querySelector<HTMLElement>('#studio h1')?.focus({ preventScroll: true })
  void showNextClass() // not awaited: there may be no next class, and the button would stay busy
}

function openTab(next: StudioTab): void {
  tab = next
  void tab.load?.()
  changed()
}

document.addEventListener('visibilitychange', () => {
  if (!document.hidden && panel.screen === studioView) void tab.load?.()
})

const studioView = (): TemplateResult => html`
  <div id="studio">
    <header class="row">
      <h1 class="grow" tabindex="-1">🏢 ${studioRow.of(studio)?.name || 'הסטודיו שלי'}</h1>
      <button class="button bare" @click=${goHome}>→ חזרה לפאנל</button>
    </header>
    ${
      studioTabs.length > 1
        ? tabs({
            label: 'הסטודיו',
            chosen: tab,
            choices: studioTabs.map((tab) => [tab, tab.label] as const),
            choose: openTab,
          })
        : nothing
    }
    ${tab.view()}
  </div>`
