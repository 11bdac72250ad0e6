/** Where he is in the app, and the moves between its screens. */
import { onBack } from '../ui/back.ts'
import { redraw } from '../ui/draw.ts'
import { jumpTo } from '../ui/fold.ts'
import { stayWith } from '../ui/stay-with.ts'
import { toast } from '../ui/toast.ts'
import { contentIsLocked, periodWords } from './app/coaching/period.ts'
import { openHeadCell } from './head-cell.ts'

export type TabName = 'workouts' | 'records' | 'nutrition' | 'measurements' | 'history'

export const where = {
  screen: 'home' as 'home' | 'detail',
  tab: 'workouts' as TabName,
  /** Only these sections of the workouts tab are shown; null: all. */
  workoutScope: null as readonly string[] | null,
}

let tabOpened: (name: TabName) => unknown = () => {}

/** Said once, by the page: who hears of each tab that is opened. */
export function onTab(listener: (name: TabName) => unknown): void {
  tabOpened = listener
}

let releaseBack: (() => unknown) | null = null

/** The phone's Back leads home from a tab, and out of the app only from there. */
export function goHomeScreen(): void {
  where.screen = 'home'
  void releaseBack?.()
  releaseBack = null
  arrive()
}

/** Opens a tab, or the one that was open last, and scrolls to a section of it. */
export function goDetail(tab: TabName = where.tab, scrollId?: string): void {
  enter(tab)
  if (scrollId) void stayWith(scrollId)
}

export function goDebts(): void {
  openHeadCell('debt-card-client')
  enter('workouts')
}

export function goReferral(): void {
  enter('workouts')
  jumpTo('referral-card')
}

/** A route that shows the workouts tab with these sections alone. Whether each has something to show is its own say. */
const scopeWorkouts = (keepIds: readonly string[]): void => enter('workouts', keepIds)

export const goTrainingPlan = (): void =>
  scopeWorkouts(['health-decl-banner', 'renewal-section', 'plan-training-section', 'exercise-library'])

export const goCommunity = (): void =>
  scopeWorkouts(['habits-card', 'community-card', 'referral-card', 'checkin-section'])

/** Alone: posts and photos that come above it would push the form away from where he was led. */
export const goWeeklyUpdate = (): void => scopeWorkouts(['checkin-section'])

/** His punch card and his classes. */
export const goStudio = (): void => scopeWorkouts(['studio-section'])

/** What `goCycle` shows. */
export const CYCLE_SCOPE = ['cycle-section', 'cycle-history-section'] as const
export const goCycle = (): void => scopeWorkouts(CYCLE_SCOPE)

function enter(tab: TabName, scope: readonly string[] | null = null): void {
  where.screen = 'detail'
  releaseBack ??= onBack(goHomeScreen)
  if (!switchTab(tab, scope)) arrive()
}

/** Changes the tab, not the screen. False when the tab is locked: then he stays where he was. */
export function switchTab(name: TabName, scope: readonly string[] | null = null): boolean {
  if (name === 'nutrition' && contentIsLocked()) {
    toast(`🔒 התוכן נעול — חדש את ${periodWords().the} כדי לגשת לתזונה`, 'info', { seconds: 4 })
    return false
  }
  where.tab = name
  where.workoutScope = scope
  arrive()
  void tabOpened(name)
  return true
}

/** The house in the top bar changes no screen: it leads to the top of the workouts tab. */
export function goHome(): void {
  if (where.tab !== 'workouts' || where.workoutScope) switchTab('workouts')
  scrollTo({ top: 0 })
}

/** A new screen begins at its top, for eyes and for who listens to it. */
function arrive(): void {
  redraw()
  scrollTo({ top: 0, behavior: 'instant' })
  document.querySelector<HTMLElement>('main')?.focus({ preventScroll: true })
}
