/**
 * Who stands where in the trainee's app. Each list is in the order of the screen, and names only what exists: no
 * tab, tile or button leads to what isn't there yet.
 *
 * How a feature joins, from its folder in `dashboard/`:
 * - A card is a `Place` (a section of `ui/sections.ts`) in `heads`, `headCells`, `homeSlots`, `homeLines`, `homeCards` or a tab's
 *   `sections`, under the id that its neighbours scroll to. Its `view` gives null while it has nothing to show, its `load`
 *   starts when it is first shown. Its record is a `recordOf((today: Today) => …)`: another day, another record.
 * - What the home screen or another feature needs at once is a line in `loads`, not a section's `load`.
 * - The first section of a tab brings the tab into `tabs`, the first way to it its tile, chip or shortcut.
 * - All but the home screen comes with `soon(id, () => import('./training/plan/section.ts').then((m) => m.planSection))`:
 *   its code loads right after the home screen, so that it is there without a line, and weighs nothing before.
 *   What opens above the page (a sheet) is imported when it is first opened.
 * - What has to happen when the app is looked at again is a line in `returns`. On another day everything has
 *   begun to load anew by then.
 * - Moves between screens are in `go.ts`. A feature may use what another one offers, but never this file.
 */
import { deviceHealth } from '../device/app-shell.ts'
import { loadCoachBranding } from './app/brand/brand.ts'
import { hasCoach } from './app/coaching/coach.ts'
import { countdown } from './app/coaching/countdown.ts'
import { coachingRuns, renewCard } from './app/coaching/renew-card.ts'
import { openProfile } from './app/profile/open.ts'
import { loadCycle, loadCycleHistory } from './body/cycle/cycle.ts'
import { declarationBanner, declarationLine } from './body/declaration/banner.ts'
import { checkHealthDecl } from './body/declaration/signed.ts'
import { loadProgressEntries } from './body/measured/entry.ts'
import { weighStrip } from './body/measured/strip.ts'
import { loadPeakWeekClient, peakWeekCard } from './body/peak-week/card.ts'
import { loadCardio } from './daily/cardio/clock.ts'
import { cardioStrip } from './daily/cardio/strip.ts'
import { loadCheckin } from './daily/checkin/load.ts'
import { checkinReminder, goCheckin } from './daily/checkin/reminder.ts'
import { loadStepsToday } from './daily/steps/steps.ts'
import { stepsStrip } from './daily/steps/strip.ts'
import { readRowsAgain } from './day-row.ts'
import { loadFoodDay } from './food/day/day.ts'
import {
  CYCLE_SCOPE,
  goCommunity,
  goCycle,
  goDebts,
  goDetail,
  goReferral,
  goStudio,
  goTrainingPlan,
  where,
} from './go.ts'
import { exerciseLibraryWay, foodLibraryWay } from './libraries.ts'
import { debts, loadDebtCard } from './money/debts/debts.ts'
import { homeDebtCard } from './money/debts/home-card.ts'
import { isReferring } from './money/referral/programme.ts'
import type { Load, Place, Return, Tab, Way } from './place.ts'
import { opens, soon } from './soon.ts'
import type { Today } from './state.ts'
import { inStudio } from './studio/member.ts'
import { openChat, openGroup } from './talk/chat/button.ts'
import { loadMessages, refreshChatMessages } from './talk/chat/threads.ts'
import { meetingsCard } from './talk/meetings/card.ts'
import { initTrainee, meetingsAgain } from './talk/meetings/sync.ts'
import { checkNotifBanner, noticesSwitch } from './talk/notices/switch.ts'
import { invitationCard } from './team/deputy/invitation.ts'
import { selfBuilder } from './training/builder/place.ts'
import { resumeOffer } from './training/workout/offer.ts'
import { waitingLine } from './training/workout/waiting.ts'

/** Classes fill and empty while he looks elsewhere. */
const studioAgain = async (today: Today) =>
  inStudio() && (await import('./studio/classes/classes.ts')).readClassesAgain(today)

const syncHealth = async () => (await import('./daily/steps/health.ts')).syncHealthActivity(true)

/** On top of every tab: how long his coaching runs. */
export const heads: readonly Place[] = [countdown]

/** Below it, in one row (`head-cell.ts`): package, money, notices. */
export const headCells: readonly Place[] = [
  soon('pkg-card', () => import('./money/packages/card.ts').then((m) => m.packageCard)),
  soon('debt-card-client', () => import('./money/debts/card.ts').then((m) => m.debtCard)),
  noticesSwitch,
]

/** The first section of every tab: what he eats in his peak week. */
export const tabTops: readonly Place[] = [peakWeekCard]

/** Home, above all else: deputy's invitation, self-serve builder. */
export const homeSlots: readonly Place[] = [invitationCard, selfBuilder]

/** Home: what he is asked and how he stands today, in lines (`home-line.ts`) on one surface. Meetings stand below the check-in. */
export const homeLines: readonly Place[] = [
  waitingLine,
  declarationLine,
  checkinReminder,
  meetingsCard,
  stepsStrip,
  weighStrip,
  cardioStrip,
]

/** Home: menu, training plan, records, community. */
export const tiles: readonly Way[] = [
  { icon: '🥗', label: 'תפריט', go: () => goDetail('nutrition') },
  { icon: '🏋️', label: 'תוכנית האימונים שלי', go: goTrainingPlan, isNext: coachingRuns },
  { icon: '🏆', label: 'טבלת שיאים', go: () => goDetail('records', 'rec-body') },
  { icon: '🌐', label: 'קהילה', go: goCommunity, shown: hasCoach },
]

/** Home, below the tiles: where his coaching stands, then his debt. */
export const homeCards: readonly Place[] = [renewCard, homeDebtCard]

/** Home: profile, guide, punch card, measurements, history, payments, referral. */
export const shortcuts: readonly Way[] = [
  {
    icon: '👤',
    label: 'הפרטים שלי',
    go: openProfile,
  },
  {
    icon: '📖',
    label: 'איך זה עובד',
    go: opens(async () => (await import('./app/guide/guide.ts')).openGuide),
  },
  { icon: '🎫', label: 'שיעורי הסטודיו', go: goStudio, shown: inStudio },
  { icon: '📏', label: 'מדידות', go: () => goDetail('measurements') },
  { icon: '📊', label: 'היסטוריה', go: () => goDetail('history') },
  { icon: '💳', label: 'תשלומים', go: goDebts, shown: debts.isThere },
  { icon: '🎁', label: 'חבר מביא חבר', go: goReferral, shown: isReferring },
]

/** Home, in the small print: blocked people, deleting the account. */
export const accountWays: readonly Way[] = [
  {
    icon: '🚫',
    label: 'משתמשים חסומים',
    go: opens(async () => (await import('./talk/community/protect.ts')).openBlockedList),
    shown: hasCoach,
  },
  {
    icon: '🗑',
    label: 'מחיקת החשבון שלי',
    go: opens(async () => (await import('./app/profile/delete-account.ts')).openDeleteAccount),
  },
]

/**
 * The workouts tab: deload-banner, week-summary-card, today-card, health-decl-banner, steps-card, cardio-card,
 * studio-section, habits-card, community-card, referral-card, injury-ai-section, progress-photos-section,
 * cycle-section, cycle-history-section, checkin-section, renewal-section, plan-training-section, exercise-library. `scopeWorkouts`
 * shows some of them alone.
 */
const workoutSections: readonly Place[] = [
  soon('deload-banner', () => import('./training/history/deload-banner.ts').then((m) => m.deloadBanner)),
  soon('week-summary-card', () => import('./daily/today/week-summary.ts').then((m) => m.weekSummaryCard)),
  soon('today-card', () => import('./daily/today/today-card.ts').then((m) => m.todayCard)),
  declarationBanner,
  soon('steps-card', () => import('./daily/steps/card.ts').then((m) => m.stepsCard)),
  soon('cardio-card', () => import('./daily/cardio/card.ts').then((m) => m.cardioCard)),
  soon('studio-section', () => import('./studio/classes/section.ts').then((m) => m.classesSection)),
  soon('habits-card', () => import('./daily/habits/card.ts').then((m) => m.habitsCard)),
  soon('community-card', () => import('./talk/community/section.ts').then((m) => m.communityCard)),
  soon('referral-card', () => import('./money/referral/card.ts').then((m) => m.referralCard)),
  soon('injury-ai-section', () => import('./body/injuries/section.ts').then((m) => m.injurySection)),
  soon('progress-photos-section', () => import('./body/photos/section.ts').then((m) => m.photosSection)),
  soon('cycle-section', () => import('./body/cycle/section.ts').then((m) => m.cycleSection)),
  soon('cycle-history-section', () => import('./body/cycle/section.ts').then((m) => m.cycleHistorySection)),
  soon('checkin-section', () => import('./daily/checkin/section.ts').then((m) => m.checkinSection)),
  soon('renewal-section', () => import('./money/renewal/section.ts').then((m) => m.renewalSection)),
  soon('plan-training-section', () => import('./training/plan/section.ts').then((m) => m.planSection)),
  exerciseLibraryWay,
]

const recordsSections: readonly Place[] = [
  soon('rec-body', () => import('./training/records/board.ts').then((m) => m.recordsSection)),
]

const nutritionSections: readonly Place[] = [
  soon('nutrition-section', () => import('./food/day/section.ts').then((m) => m.nutritionSection)),
  foodLibraryWay,
]

/** The measurements tab: his body, then what he drank. */
const measurementSections: readonly Place[] = [
  soon('progress-section', () => import('./body/measured/section.ts').then((m) => m.bodySection)),
  soon('period-card', () => import('./body/measured/period.ts').then((m) => m.periodCard)),
  soon('water-card', () => import('./food/day/water.ts').then((m) => m.waterCard)),
]

/** The history tab: his workouts, then the days on which he was measured. */
const historySections: readonly Place[] = [
  soon('history-section', () => import('./training/history/section.ts').then((m) => m.historySection)),
  soon('measurements-history', () => import('./body/measured/history.ts').then((m) => m.measuredDays)),
]

/** Workouts, records, nutrition, measurements, history: those that have something to show. */
export const tabs: readonly Tab[] = [
  {
    name: 'workouts',
    icon: '🏋️',
    label: 'אימונים',
    chip: 'אימון',
    sections: workoutSections,
    async opened(today) {
      void studioAgain(today)
      if (where.workoutScope?.includes('community-card'))
        (await import('./talk/community/feed.ts')).readFeedAgain()
    },
  },
  {
    name: 'records',
    icon: '🏆',
    label: 'שיאים',
    sections: recordsSections,
    opened: async (today) => (await import('./training/records/board.ts')).openRecords(today),
  },
  { name: 'nutrition', icon: '🥗', label: 'תזונה', chip: 'תזונה', sections: nutritionSections },
  { name: 'measurements', icon: '📏', label: 'מדידות', sections: measurementSections },
  { name: 'history', icon: '📊', label: 'היסטוריה', sections: historySections },
]

/** In the bar at the foot, after the tabs: his cycle. */
export const barWays: readonly Way[] = [
  { icon: '🔄', label: 'הסייקל שלי', go: goCycle, isHere: () => where.workoutScope === CYCLE_SCOPE },
]

/** Shown as soon as his address is known, above everything and whatever the server says: a workout to resume. */
export const offers: readonly Place[] = [resumeOffer]

/** What may stand above the ways on the home screen, and was asked for with his row: declaration, check-in, meetings. */
export const firstLoads: readonly Load[] = [checkHealthDecl, loadCheckin, initTrainee]

/** Once his row is known, all at once: food and water, steps, health data, notices, exercises. */
export const earlyLoads: readonly Load[] = [
  loadFoodDay,
  loadStepsToday,
  () => deviceHealth() && setTimeout(syncHealth, 1500),
  checkNotifBanner,
  async () => (await import('./training/exercises/library.ts')).loadExerciseDB(),
]

/**
 * After plan, menu, logs and package, three at a time in this order: debt, peak week, note marks, cycle, past
 * cycles, weigh-ins, branding, messages, cardio.
 */
export const loads: readonly Load[] = [
  loadDebtCard,
  loadPeakWeekClient,
  async () => (await import('./training/exercise-notes/marks.ts')).loadExNoteKeys(),
  loadCycle,
  loadCycleHistory,
  loadProgressEntries,
  loadCoachBranding,
  loadMessages,
  loadCardio,
]

/** When the app is looked at again. */
export const returns: readonly Return[] = [
  (today, isNewDay) => isNewDay || loadFoodDay(today),
  (_today, isNewDay) => isNewDay || readRowsAgain(),
  refreshChatMessages,
  meetingsAgain,
  (_today, isNewDay) => isNewDay || loadDebtCard(),
  (today, isNewDay) => isNewDay || studioAgain(today),
]

/** What a notice asks for, as in `/dashboard/?go=checkin`: followed once the app has started, and at once while it is open. */
export const wishes: Readonly<Record<string, () => unknown>> = {
  checkin: goCheckin,
  private: openChat,
  group: openGroup,
  studio: goStudio,
}
