/**
 * Lists what appears where in the trainee's app, in the order of the screen. To add a feature from its folder:
 * - A card is an `AppSection` (a section of `ui/sections.ts`) in one of these lists. Other features scroll to it by its
 *   id. Its data is a `recordOf((today: Today) => …)`, so each new day starts with a new record.
 * - Data that the home screen or another feature needs at once goes into `startLoads`, not into a section's `load`. What
 *   others may change while the app is open also goes into `onReturn`.
 * - Wrap everything outside the home screen in `loadsSoon`, as below. Its code loads right after the home screen, so it
 *   doesn't delay the start, and works offline afterwards. Import a sheet when it is first opened.
 * - Moves between screens are in `go.ts`. Features may import each other, but never this file.
 */
import { deviceHealth } from '../device/app-shell.ts'
import { loadCoachBranding } from './app/brand/brand.ts'
import { countdown } from './app/coaching/countdown.ts'
import { coachingRuns, renewCard } from './app/coaching/renew-card.ts'
import { openDeleteAccount, openProfile } from './app/profile/open.ts'
import { loadCycle, loadCycleHistory } from './body/cycle/cycle.ts'
import { declarationBanner, declarationLine } from './body/declaration/banner.ts'
import { loadHealthDeclaration } from './body/declaration/signed.ts'
import { weighStrip } from './body/measured/strip.ts'
import { loadWeighIns } from './body/measured/weigh-ins.ts'
import { peakWeekCard } from './body/peak-week/card.ts'
import { loadPeakWeekClient } from './body/peak-week/plan.ts'
import { hasCoach, isReferring } from './coach.ts'
import { loadCardio } from './daily/cardio/clock.ts'
import { cardioStrip } from './daily/cardio/strip.ts'
import { checkinReminder, goCheckin, loadCheckin } from './daily/checkin/reminder.ts'
import { loadStepsToday } from './daily/steps/steps.ts'
import { stepsStrip } from './daily/steps/strip.ts'
import { reloadRows } from './day-row.ts'
import { loadFoodDay } from './food/day/day.ts'
import { goCommunity, goDebts, goDetail, goReferral, goStudio, goTrainingPlan, where } from './go.ts'
import { debts, loadDebtCard } from './money/debts/debts.ts'
import { homeDebtCard } from './money/debts/home-card.ts'
import type { AppSection, Load, NavButton, Tab } from './parts.ts'
import { loadAndOpen, loadsSoon } from './soon.ts'
import type { Today } from './state.ts'
import { hasOnlyClasses, inStudio } from './studio/member.ts'
import { openChat, openGroup } from './talk/chat/button.ts'
import { loadMessages, refreshChatMessages } from './talk/chat/threads.ts'
import { meetingsCard } from './talk/meetings/card.ts'
import { initTrainee, reloadMeetings } from './talk/meetings/sync.ts'
import { noticesSwitch, registerForNotices } from './talk/notices/switch.ts'
import { invitationCard } from './team/deputy/invitation.ts'
import { selfBuilder } from './training/builder/section.ts'
import { loadExerciseNotes } from './training/exercise-notes/marks.ts'
import { loadPainfulWorkouts } from './training/exercise-notes/pain.ts'
import { waitingLine } from './training/workout/waiting.ts'

/** Other trainees may have booked or cancelled classes since the last load. */
const reloadStudio = async (today: Today) =>
  inStudio() && (await import('./studio/classes/classes.ts')).reloadClasses(today)

const syncHealth = async () => (await import('./daily/steps/health.ts')).syncHealthActivity(true)

/** At the top of every tab: how long the coaching still runs. */
export const heads: readonly AppSection[] = [countdown]

/** Below that, in one row (`head-cell.ts`): package, payments, notifications. */
export const headCells: readonly AppSection[] = [
  loadsSoon('pkg-card', () => import('./money/packages/card.ts').then((m) => m.packageCard)),
  loadsSoon('debt-card-client', () => import('./money/debts/card.ts').then((m) => m.debtCard)),
  noticesSwitch,
]

/** The first section of every tab: what to eat in the peak week. */
export const tabTops: readonly AppSection[] = [peakWeekCard]

/** At the top of the home screen: a deputy's invitation, the self-serve builder. */
export const homeSlots: readonly AppSection[] = [invitationCard, selfBuilder]

/** Home screen: open requests and today's numbers, as lines (`home-line.ts`) on one surface. */
export const homeLines: readonly AppSection[] = [
  waitingLine,
  declarationLine,
  checkinReminder,
  meetingsCard,
  stepsStrip,
  weighStrip,
  cardioStrip,
]

const classes: NavButton = { icon: '🎫', label: 'שיעורי הסטודיו', go: goStudio }

/** Home screen: classes for those who have only a punch card, menu, training plan, records, community. */
export const tiles: readonly NavButton[] = [
  { ...classes, shown: hasOnlyClasses, isNext: coachingRuns },
  { icon: '🥗', label: 'תפריט', go: () => goDetail('nutrition') },
  {
    icon: '🏋️',
    label: 'תוכנית האימונים שלי',
    go: goTrainingPlan,
    isNext: () => coachingRuns() && !hasOnlyClasses(),
  },
  { icon: '🏆', label: 'טבלת שיאים', go: () => goDetail('records', 'rec-body') },
  { icon: '🌐', label: 'קהילה', go: goCommunity, shown: hasCoach },
]

/** Home screen, below the tiles: the state of the coaching, then any debt. */
export const homeCards: readonly AppSection[] = [renewCard, homeDebtCard]

/** Home screen: profile, guide, punch card, measurements, history, payments, referral. */
export const shortcuts: readonly NavButton[] = [
  { icon: '👤', label: 'הפרטים שלי', go: openProfile },
  {
    icon: '📖',
    label: 'איך זה עובד',
    go: loadAndOpen(async () => (await import('./app/guide/guide.ts')).openGuide),
  },
  { ...classes, shown: () => inStudio() && !hasOnlyClasses() },
  { icon: '📏', label: 'מדידות', go: () => goDetail('measurements') },
  { icon: '📊', label: 'היסטוריה', go: () => goDetail('history') },
  { icon: '💳', label: 'תשלומים', go: goDebts, shown: debts.isThere },
  { icon: '🎁', label: 'חבר מביא חבר', go: goReferral, shown: isReferring },
]

/** Home screen, in the footer: blocked users, deleting the account. */
export const accountButtons: readonly NavButton[] = [
  {
    icon: '🚫',
    label: 'משתמשים חסומים',
    go: loadAndOpen(async () => (await import('./talk/community/protect.ts')).openBlockedList),
    shown: hasCoach,
  },
  {
    icon: '🗑',
    label: 'מחיקת החשבון שלי',
    go: openDeleteAccount,
  },
]

/** The workouts tab. `scopeWorkouts` shows some of its sections alone. */
const workoutSections: readonly AppSection[] = [
  loadsSoon('deload-banner', () => import('./training/history/deload-banner.ts').then((m) => m.deloadBanner)),
  loadsSoon('week-summary-card', () =>
    import('./daily/today/week-summary.ts').then((m) => m.weekSummaryCard),
  ),
  loadsSoon('today-card', () => import('./daily/today/today-card.ts').then((m) => m.todayCard)),
  declarationBanner,
  loadsSoon('steps-card', () => import('./daily/steps/card.ts').then((m) => m.stepsCard)),
  loadsSoon('cardio-card', () => import('./daily/cardio/card.ts').then((m) => m.cardioCard)),
  loadsSoon('studio-section', () => import('./studio/classes/section.ts').then((m) => m.classesSection)),
  loadsSoon('habits-card', () => import('./daily/habits/card.ts').then((m) => m.habitsCard)),
  loadsSoon('community-card', () => import('./talk/community/section.ts').then((m) => m.communityCard)),
  loadsSoon('referral-card', () => import('./money/referral/card.ts').then((m) => m.referralCard)),
  loadsSoon('injury-ai-section', () => import('./body/injuries/section.ts').then((m) => m.injurySection)),
  loadsSoon('progress-photos-section', () => import('./body/photos/section.ts').then((m) => m.photosSection)),
  loadsSoon('cycle-section', () => import('./body/cycle/section.ts').then((m) => m.cycleSection)),
  loadsSoon('cycle-history-section', () =>
    import('./body/cycle/section.ts').then((m) => m.cycleHistorySection),
  ),
  loadsSoon('checkin-section', () => import('./daily/checkin/section.ts').then((m) => m.checkinSection)),
  loadsSoon('renewal-section', () => import('./money/renewal/section.ts').then((m) => m.renewalSection)),
  loadsSoon('plan-training-section', () => import('./training/plan/section.ts').then((m) => m.planSection)),
  loadsSoon('exercise-library', () => import('./libraries.ts').then((m) => m.exerciseLibraryCard)),
]

const recordsSections: readonly AppSection[] = [
  loadsSoon('rec-body', () => import('./training/records/board.ts').then((m) => m.recordsSection)),
]

const nutritionSections: readonly AppSection[] = [
  loadsSoon('nutrition-section', () => import('./food/day/section.ts').then((m) => m.nutritionSection)),
  loadsSoon('food-library', () => import('./libraries.ts').then((m) => m.foodLibraryCard)),
]

/** The measurements tab: body measurements, then water. */
const measurementSections: readonly AppSection[] = [
  loadsSoon('progress-section', () => import('./body/measured/section.ts').then((m) => m.bodySection)),
  loadsSoon('period-card', () => import('./body/measured/period.ts').then((m) => m.periodCard)),
  loadsSoon('water-card', () => import('./food/day/water.ts').then((m) => m.waterCard)),
]

/** The history tab: workouts, then the days with measurements. */
const historySections: readonly AppSection[] = [
  loadsSoon('history-section', () => import('./training/history/section.ts').then((m) => m.historySection)),
  loadsSoon('measurements-history', () => import('./body/measured/history.ts').then((m) => m.measuredDays)),
]

export const tabs: readonly Tab[] = [
  {
    name: 'workouts',
    icon: '🏋️',
    label: 'אימונים',
    sections: workoutSections,
    async opened(today) {
      void reloadStudio(today)
      if (where.workoutScope?.includes('community-card'))
        (await import('./talk/community/feed.ts')).reloadFeed()
    },
  },
  {
    name: 'records',
    icon: '🏆',
    label: 'שיאים',
    sections: recordsSections,
    opened: async (today) => (await import('./training/records/board.ts')).openRecords(today),
  },
  { name: 'nutrition', icon: '🥗', label: 'תזונה', sections: nutritionSections },
  { name: 'measurements', icon: '📏', label: 'מדידות', sections: measurementSections },
  { name: 'history', icon: '📊', label: 'היסטוריה', sections: historySections },
]

/** Load what may appear above the home screen's buttons. Sent together with the request for the trainee's row. */
export const firstLoads: readonly Load[] = [loadHealthDeclaration, loadCheckin, initTrainee]

/** Start together once the trainee's row is known: food, steps, health data, notifications, exercises and notes on them. */
export const earlyLoads: readonly Load[] = [
  loadFoodDay,
  loadStepsToday,
  () => deviceHealth() && setTimeout(syncHealth, 1500),
  registerForNotices,
  async () => (await import('./training/exercises/library.ts')).loadExerciseDB(),
  loadExerciseNotes,
  loadPainfulWorkouts,
]

/** Run after plan, menu, logs and package, three at a time in this order. */
export const startLoads: readonly Load[] = [
  loadDebtCard,
  loadPeakWeekClient,
  loadCycle,
  loadCycleHistory,
  loadWeighIns,
  loadCoachBranding,
  loadMessages,
  loadCardio,
]

/** Run when the trainee returns to the app on the same day. On a new one, everything loads again. */
export const onReturn: readonly Load[] = [
  loadFoodDay,
  reloadRows,
  loadWeighIns,
  loadCheckin,
  loadPeakWeekClient,
  refreshChatMessages,
  reloadMeetings,
  loadDebtCard,
  reloadStudio,
  registerForNotices,
]

/** What a pressed notification opens, by the name in its link: `/dashboard/?go=checkin`. */
export const notificationTargets: Readonly<Record<string, () => unknown>> = {
  checkin: goCheckin,
  private: openChat,
  group: openGroup,
  studio: goStudio,
}
