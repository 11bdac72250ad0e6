/** Renders the open tab: a column of sections below the parts that all tabs share, and the bottom bar. */
import { html, type TemplateResult } from 'lit-html'
import { type BarItem, bottomBar } from '../../../ui/nav.ts'
import { heldBack, type Shown, settled, shownSections, surfaces, viewsOf } from '../../../ui/sections.ts'
import { CYCLE_SCOPE, goCycle, goDetail, goHomeScreen, where } from '../../go.ts'
import type { Tab } from '../../parts.ts'
import { headCells, heads, tabs, tabTops } from '../../places.ts'
import { withLoaded } from '../../soon.ts'
import type { Today } from '../../state.ts'
import { withLock } from '../coaching/lock.ts'
import { contentIsLocked } from '../coaching/period.ts'

/**
 * Puts one screen together from three groups of sections: heads, head cells, and the open tab's
 * own sections behind the tops. Each group is reduced to what is shown today, then all three are
 * settled in one call and drawn in that order. The cycle is a workout scope and not a tab, so
 * isAtCycle decides both the heading and the highlighted bar item.
 */
const CYCLE = 'הסייקל שלי'

export function detail(today: Today): TemplateResult {
  const { workoutScope } = where
  const tab = tabs.find(({ name }) => name === where.tab)
  const isAtCycle = workoutScope === CYCLE_SCOPE
  const sections = tab?.sections ?? []
  // Without a scope the tab keeps all its sections. The tops join after this filter, so a scope
  // doesn't remove them.
  const inScope = workoutScope ? sections.filter(({ id }) => workoutScope.includes(id)) : sections
  const groups = [heads, headCells, [...tabTops, ...inScope]]
  const shown = groups.map((group) => shownSections(withLoaded(group), today))
  // The names follow the order of groups; reordering one means reordering the other.
  const [above = [], cells = [], below = []] = settled(shown, today)
  return html`
    <main class="page" id="detail-view" tabindex="-1">
      <h1 class="unseen">${isAtCycle ? CYCLE : tab?.label}</h1>
      ${viewsOf(above)}${surfaces([cells])}${viewsOf(below.map(lockPlan))}
      ${heldBack(shown.flat(), today)}
    </main>
    ${bottomBar('ניווט', [
      { icon: '🏠', label: 'בית', go: goHomeScreen },
      ...tabs.map((tab) => tabItem(tab, !isAtCycle && tab.name === where.tab)),
      { icon: '🔄', label: CYCLE, go: goCycle, current: isAtCycle },
    ])}`
}

/**
 * Returns a copy with the view wrapped, so the section itself stays unchanged.
 */
const lockPlan = (shown: Shown<Today>): Shown<Today> =>
  shown.section.id === 'plan-training-section' ? { ...shown, view: withLock(shown.view) } : shown

function tabItem({ name, icon, label }: Tab, current: boolean): BarItem {
  const locked = name === 'nutrition' && contentIsLocked()
  return { icon: locked ? '🔒' : icon, label, locked, current, go: () => goDetail(name) }
}
