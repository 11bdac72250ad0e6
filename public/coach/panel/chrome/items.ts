/** The buttons of the panel's bars and sheets. To add a feature, add its item to the lists where it belongs. */
import { html, nothing } from 'lit-html'
import { goHome } from '../../go-home.ts'
import { closeCard } from '../../select-client.ts'
import { hasSettlement, isOnlyDeputy, panel, settlementTitle } from '../../state.ts'
import { myStudioOwner, waitingInStudio } from '../../studio/studio.ts'
import { autopilotIsLive, hoursLeftText } from '../../talk/automatic-reply/hours.ts'
import { groupUnread } from '../../talk/group/thread.ts'
import { logout, openCoachGuide, openLibrary, openOwnApp } from './leave.ts'

export interface ChromeItem {
  icon: string
  label: string
  run(): unknown
  /** The number of unread messages or open tasks, shown on the button. */
  count?(): number
  /** Text that says how long the feature stays switched on. Null if it is off. */
  on?(): string | null
  /** A tooltip that says what the button does. */
  hint?: string
  /** Set for items that only some coaches have, or that appear once their data has loaded. */
  shown?(): boolean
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
/** Sends a message to all trainees, now or at a chosen time. */
const openPush = async () => (await import('../../talk/broadcast/overlay.ts')).openPushOverlay()
/** Opens the record boards, which lead to the league. */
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
  shown: () => !isOnlyDeputy() || panel.myDeputies.length > 0,
}
const settlement: ChromeItem = {
  get icon() {
    return settlementTitle().icon
  },
  get label() {
    return settlementTitle().text
  },
  run: async () => (await import('../../money/split/settlement.ts')).openSettlement(),
  shown: hasSettlement,
}
const studio: ChromeItem = {
  icon: '🏢',
  label: 'מצב סטודיו',
  run: async () => (await import('../../studio/screen.ts')).openStudioView(),
  count: waitingInStudio,
  shown: () => panel.isStudioOwner,
}
/** For coaches who teach in somebody else's studio. */
const studioSchedule: ChromeItem = {
  icon: '📅',
  label: 'יומן הסטודיו',
  run: async () => (await import('../../studio/coaches/schedule.ts')).openCoachStudioSchedule(),
  shown: () => myStudioOwner() !== null,
}
const worksInStudio = (): boolean => panel.isStudioOwner || myStudioOwner() !== null
/** A phone's bar has room for six buttons. If the studio is one of them, the league moves to the "ניהול" sheet. */
const league: ChromeItem = { icon: '🏆', label: 'ליגה', run: openRecords }
const exercises: ChromeItem = { icon: '🏋️', label: 'תרגילים', run: openLibrary('exercises') }
const foods: ChromeItem = { icon: '🥗', label: 'מזון', run: openLibrary('food') }
const guide: ChromeItem = { icon: '📖', label: 'מדריך', run: openCoachGuide }
const signOut: ChromeItem = { icon: '🚪', label: 'התנתק', run: logout }

/** Returns those items that the coach has now. */
const shown = (items: readonly ChromeItem[]) => () => items.filter((item) => item.shown?.() ?? true)

/** The buttons in the top bar, on desktop screens. */
export const inTopBar = shown([
  studio,
  studioSchedule,
  automaticReply,
  group,
  { icon: '📣', label: 'הודעות', run: openPush },
  { icon: '🏆', label: 'שיאים', run: openRecords },
  deputies,
  settlement,
  home,
])
/** The menu behind the top bar's last button, for items that are needed less often. */
export const inTopMenu = shown([exercises, foods, plans, branding, guide, ownApp, signOut])

/** The items of a phone's bottom bar before "ניהול". */
export const inBottomBar = shown([
  { ...studio, label: 'סטודיו' },
  { ...studioSchedule, label: 'סטודיו' },
  group,
  { ...league, shown: () => !worksInStudio() },
])

/** The items of the two sheets that a phone's bottom bar opens: "מאגרים" and "ניהול". */
export const libraryItems: readonly ChromeItem[] = [
  { ...exercises, label: 'מאגר תרגילים' },
  { ...foods, label: 'מאגר מזון' },
]
export const inManagement = shown([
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
])

export const onMark = (on: string | null | undefined) =>
  on ? html`<span class="chip accent">${on}</span>` : nothing
