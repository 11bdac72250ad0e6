/** The tabs: a column of sections under what stands on top of all of them, and the bar at the foot. */
import { html, type TemplateResult } from 'lit-html'
import { type BarItem, bottomBar } from '../../../ui/nav.ts'
import { type Shown, shownSections, viewsOf } from '../../../ui/sections.ts'
import { goDetail, goHomeScreen, where } from '../../go.ts'
import type { Tab } from '../../place.ts'
import { barWays, heads, tabs } from '../../places.ts'
import { arrived } from '../../soon.ts'
import type { Today } from '../../state.ts'
import { underLock } from '../coaching/lock.ts'
import { contentIsLocked } from '../coaching/period.ts'

export function detail(today: Today): TemplateResult {
  const { workoutScope } = where
  const tab = tabs.find(({ name }) => name === where.tab)
  const sections = tab?.sections ?? []
  const inScope = workoutScope ? sections.filter(({ id }) => workoutScope.includes(id)) : sections
  return html`
    <main class="page" id="detail-view" tabindex="-1">
      <h1 class="unseen">${tab?.label}</h1>
      ${viewsOf(shownSections(arrived(heads), today))}
      ${viewsOf(shownSections(arrived(inScope), today).map(locked))}
    </main>
    ${bottomBar('ניווט', [
      { icon: '🏠', label: 'בית', go: goHomeScreen },
      ...tabs.map(tabItem),
      ...barWays.map(({ icon, label, go }) => ({ icon, label, go })),
    ])}`
}

const locked = (shown: Shown<Today>): Shown<Today> =>
  shown.section.id === 'plan-training-section' ? { ...shown, view: underLock(shown.view) } : shown

function tabItem({ name, icon, label }: Tab): BarItem {
  const locked = name === 'nutrition' && contentIsLocked()
  return { icon: locked ? '🔒' : icon, label, locked, current: name === where.tab, go: () => goDetail(name) }
}
