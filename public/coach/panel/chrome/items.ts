/**
 * Where the panel's bars and sheets lead. A feature brings its item into the list of its place; what does not
 * exist yet has none, so that no button stands that does nothing.
 */
import { html, nothing } from 'lit-html'
import { isOnlyDeputy, panel, settlementTitle } from '../../state.ts'
import { myStudioOwner } from '../../studio/coaches/membership.ts'
import { autopilotIsLive, hoursLeftText } from '../../talk/automatic-reply/hours.ts'
import { groupUnread } from '../../talk/group/thread.ts'
import { goHome } from '../card/home.ts'
import { closeCard } from '../card/select-client.ts'
import { logout, openCoachGuide, openLibrary, openOwnApp } from './leave.ts'

export interface ChromeItem {
  icon: string
  label: string
  run(): unknown
  /** What waits there. */
  count?(): number
  /** It is on: for how long, in a word. */
  on?(): string | null
  /** What it does, for whoever rests on it. */
  hint?: string
  /** Not for everybody, or not yet. */
  shown?(): boolean
}

export interface BottomBarItem extends ChromeItem {
  raised?: boolean
}

export const home: ChromeItem = {
  icon: '🏠',
  label: 'בית',
  run: () => (panel.activeEmail ? closeCard() : goHome()),
}
const ownApp: ChromeItem = {
  icon: '🏋️',
  label: 'החלף מצב — מתאמן',
  run: openOwnApp,
  shown: () => panel.isAlsoTrainee,
}
const group: ChromeItem = {
  icon: '💬',
  label: 'קבוצה',
  run: async () => (await import('../../talk/group/group.ts')).openGroupChat(),
  count: () => groupUnread(),
}
const toggleAutopilot = async () =>
  autopilotIsLive()
    ? (await import('../../talk/automatic-reply/status.ts')).openAutopilotStatus()
    : (await import('../../talk/automatic-reply/shop.ts')).openAutopilotShop()
const automaticReply: ChromeItem = {
  icon: '🤖',
  label: 'מאמן אוטומטי',
  hint: 'מאמן אוטומטי — AI עונה ללקוחות כשאתה לא זמין',
  run: toggleAutopilot,
  on: () => (autopilotIsLive() ? hoursLeftText() : null),
}
/** To all trainees at once, now or later. */
const openPush = async () => (await import('../../talk/broadcast/overlay.ts')).openPushOverlay()
/** The boards, and the league behind them. */
const openRecords = async () => (await import('../../training/records/records.ts')).openRecords()
const plans: ChromeItem = {
  icon: '💰',
  label: 'מסלולים',
  run: async () => (await import('../../money/sale-plans/window.ts')).openPlans(),
}
const branding: ChromeItem = {
  icon: '🎨',
  label: 'מיתוג',
  run: async () => (await import('../../team/branding/branding.ts')).openBranding(),
}
const deputies: ChromeItem = {
  icon: '👥',
  label: 'סגנים',
  run: async () => (await import('../../team/deputies/screen.ts')).openDeputies(),
  count: () => panel.pendingForMe.length,
  shown: () => !isOnlyDeputy(),
}
const settlement: ChromeItem = {
  get icon() {
    return settlementTitle().icon
  },
  get label() {
    return settlementTitle().text
  },
  run: async () => (await import('../../money/split/settlement.ts')).openSettlement(),
  shown: () => panel.iAmDeputyOf.length > 0 || panel.myDeputies.some(({ active }) => active),
}
const studio: ChromeItem = {
  icon: '🏢',
  label: 'מצב סטודיו',
  run: async () => (await import('../../studio/screen.ts')).openStudioView(),
  shown: () => panel.isStudioOwner,
}
/** Of who teaches in somebody's studio. */
const studioSchedule: ChromeItem = {
  icon: '📅',
  label: 'יומן הסטודיו',
  run: async () => (await import('../../studio/coaches/schedule.ts')).openCoachStudioSchedule(),
  shown: () => myStudioOwner() !== null,
}
const worksInStudio = (): boolean => panel.isStudioOwner || myStudioOwner() !== null
/** A phone's bar has room for six: with a studio in it, the league is among the rest. */
const league: ChromeItem = { icon: '🏆', label: 'ליגה', run: openRecords }
const exercises: ChromeItem = { icon: '🏋️', label: 'תרגילים', run: openLibrary('exercises') }
const foods: ChromeItem = { icon: '🥗', label: 'מזון', run: openLibrary('food') }
const guide: ChromeItem = { icon: '📖', label: 'מדריך', run: openCoachGuide }
const signOut: ChromeItem = { icon: '🚪', label: 'התנתק', run: logout }

/** On a desk, in the top bar. */
const topBarItems: readonly ChromeItem[] = [
  studio,
  studioSchedule,
  automaticReply,
  group,
  { icon: '📣', label: 'הודעות', run: openPush },
  { icon: '🏆', label: 'שיאים', run: openRecords },
  deputies,
  settlement,
  home,
]
/** Behind its last button: what nobody needs every hour. */
const topMenuItems: readonly ChromeItem[] = [exercises, foods, plans, branding, guide, ownApp, signOut]

/** On a phone, in the bar at its foot, before "ניהול"; the one in the middle is raised. */
const bottomBarItems: readonly BottomBarItem[] = [
  { ...studio, label: 'סטודיו' },
  { ...studioSchedule, label: 'סטודיו' },
  group,
  { ...league, shown: () => !worksInStudio() },
]

/** The sheets that the phone's bar opens: "מאגרים" and "ניהול". */
const libraryItems: readonly ChromeItem[] = [
  { ...exercises, label: 'מאגר תרגילים' },
  { ...foods, label: 'מאגר מזון' },
]
const manageItems: readonly ChromeItem[] = [
  studio,
  studioSchedule,
  automaticReply,
  { icon: '📣', label: 'הודעות ו-Push', run: openPush },
  { ...plans, label: 'מסלולים לחידוש' },
  branding,
  deputies,
  settlement,
  { ...league, shown: worksInStudio },
  guide,
  signOut,
]

export const onMark = (on: string | null | undefined) =>
  on ? html`<span class="chip accent">${on}</span>` : nothing

const shown =
  <Item extends ChromeItem>(items: readonly Item[]) =>
  () =>
    items.filter((item) => item.shown?.() ?? true)

export const inTopBar = shown(topBarItems)
export const inTopMenu = shown(topMenuItems)
export const inBottomBar = shown(bottomBarItems)
export const inLibraries = shown(libraryItems)
export const inManagement = shown(manageItems)
