/** The tabs: a column of sections under what stands on top of all of them, and the bar at the foot. */
import { html, type TemplateResult } from 'lit-html'
import { type BarItem, bottomBar } from '../../ui/nav.ts'
import { shownSections } from '../../ui/sections.ts'
import { underLock } from '../coaching/lock.ts'
import { contentIsLocked } from '../coaching/period.ts'
import { arrived } from '../later.ts'
import type { Tab } from '../place.ts'
import { barWays, heads, tabs } from '../places.ts'
import type { Today } from '../state.ts'
import { goDetail, goHomeScreen, where } from './go.ts'

/**
 * The scope never narrows `heads`: they stand above the sections on every tab, even when only one
 * section was asked for.
 */
export function detail(today: Today): TemplateResult {
  const { workoutScope } = where
  // A tab name that isn't in `tabs` gives an empty column under the heads instead of an error.
  const sections = tabs.find(({ name }) => name === where.tab)?.sections ?? []
  // Sections keep the tab's own order, whatever the order of the ids in the scope. Null shows all
  // of them, but an empty scope would show none.
  const inScope = workoutScope ? sections.filter(({ id }) => workoutScope.includes(id)) : sections
  // `underLock` is applied by comparing the section's id, so renaming 'plan-training-section'
  // without changing it here would show the training plan without its lock.
  return html`
    <main class="page" id="detail-view" tabindex="-1">
      ${shownSections(heads, today).map(({ view }) => view)}
      ${shownSections(arrived(inScope), today).map(({ section, view }) =>
        section.id === 'plan-training-section' ? underLock(view) : view,
      )}
    </main>
    ${bottomBar('ניווט', [
      { icon: '🏠', label: 'בית', go: goHomeScreen },
      ...tabs.map(tabItem),
      ...barWays.map(({ icon, label, go }) => ({ icon, label, go })),
    ])}`
}

function tabItem({ name, icon, label }: Tab): BarItem {
  // Nutrition is the one tab that can be locked. `go` stays the same for it, so the press isn't
  // refused here.
  const locked = name === 'nutrition' && contentIsLocked()
  return { icon: locked ? '🔒' : icon, label, locked, current: name === where.tab, go: () => goDetail(name) }
}
