/** The current screen of the trainee's app, and the functions that move between screens. */
import { onBack } from '../ui/back.ts'
import { painted, redraw } from '../ui/draw.ts'
import { jumpTo } from '../ui/fold.ts'
import { keepInView } from '../ui/keep-in-view.ts'
import { toast } from '../ui/toast.ts'
import { contentIsLocked, mayRenew, periodWords } from './app/coaching/period.ts'
import { NO_COACH } from './coach.ts'
import { openHeadCell } from './head-cell.ts'

export type TabName = 'workouts' | 'records' | 'nutrition' | 'measurements' | 'history'

export const where = {
  screen: 'home' as 'home' | 'detail',
  tab: 'workouts' as TabName,
  /** The ids of the only sections to show on the workouts tab. Null: show all. */
  workoutScope: null as readonly string[] | null,
}

let tabOpened: (name: TabName) => unknown = () => {}

/** Sets the function that is called whenever a tab opens. `main.ts` calls this once. */
export function onTab(listener: (name: TabName) => unknown): void {
  tabOpened = listener
}

let releaseBack: (() => unknown) | null = null

/** Opens the home screen. The phone's Back button leads here from a tab, and leaves the app only from here. */
export function goHomeScreen(): void {
  where.screen = 'home'
  void releaseBack?.()
  releaseBack = null
  showNewScreen()
}

/** Opens a tab, and scrolls to a section of it. */
export function goDetail(tab: TabName, scrollId?: string): void {
  enter(tab)
  if (scrollId) void keepInView(scrollId)
}

export function goDebts(): void {
  openHeadCell('debt-card-client')
  enter('workouts')
}

export function goReferral(): void {
  enter('workouts')
  jumpTo('referral-card')
}

/** Opens the workouts tab with only these sections. Each section still decides whether it has anything to show. */
const scopeWorkouts = (keepIds: readonly string[]): void => enter('workouts', keepIds)

export const goTrainingPlan = (): void =>
  scopeWorkouts(['health-decl-banner', 'renewal-section', 'plan-training-section', 'exercise-library'])

export const goCommunity = (): void =>
  scopeWorkouts(['habits-card', 'community-card', 'referral-card', 'checkin-section'])

/** Shows only this section: posts and photos that load above the form would push it away. */
export const goWeeklyUpdate = (): void => scopeWorkouts(['checkin-section'])

/** Opens the trainee's punch card and classes. */
export const goStudio = (): void => scopeWorkouts(['studio-section'])

export const CYCLE_SCOPE = ['cycle-section', 'cycle-history-section'] as const
export const goCycle = (): void => scopeWorkouts(CYCLE_SCOPE)

function enter(tab: TabName, scope: readonly string[] | null = null): void {
  where.screen = 'detail'
  releaseBack ??= onBack(goHomeScreen)
  if (!switchTab(tab, scope)) showNewScreen()
}

/** Changes the tab, but not the screen. Returns false if the tab is locked; the trainee then stays where they are. */
export function switchTab(name: TabName, scope: readonly string[] | null = null): boolean {
  if (name === 'nutrition' && contentIsLocked()) {
    const why = mayRenew() ? `חדש את ${periodWords().the} כדי לגשת לתזונה` : NO_COACH
    toast(`🔒 התוכן נעול — ${why}`, 'info', { seconds: 4 })
    return false
  }
  where.tab = name
  where.workoutScope = scope
  showNewScreen()
  void painted().then(() => tabOpened(name))
  return true
}

/**
 * Renders a new screen from its top, and moves the focus there, so that screen readers start there too. Scrolling comes
 * first and focusing after the paint, because both would otherwise force a layout that the render makes out of date.
 */
function showNewScreen(): void {
  scrollTo({ top: 0, behavior: 'instant' })
  redraw()
  const focused = document.activeElement
  void painted().then(() => {
    if (document.activeElement === focused)
      document.querySelector<HTMLElement>('main')?.focus({ preventScroll: true })
  })
}
