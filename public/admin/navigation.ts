/**
 * The console's navigation, in groups. A new feature adds its item here: a `view` fills the main area, and its code
 * loads when it is first opened; `run` does something else.
 */
import { sb } from '../backend.ts'
import { isThereAlready } from '../rows/answers.ts'
import { signOut } from '../session/sign-out.ts'
import { settings } from '../settings.ts'
import { changed } from '../ui/draw.ts'
import { later } from '../ui/later.ts'
import { toast } from '../ui/toast.ts'
import { coachList, wholePage } from './people.ts'
import { reportedPosts, waitingRequests } from './requests/waiting.ts'
import { show } from './screen.ts'
import { openOrders } from './shop/open-orders.ts'

export interface NavItem {
  id: string
  icon: string
  label: string
  /** A tooltip, if the label doesn't say enough. */
  hint?: string
  /** While it is open, its button leads back to the trainees and says so. */
  isToggle?: boolean
  /** How many things wait there. */
  count?(): number
  view?(opening: object): unknown
  run?(): unknown
}

export const navigation: readonly (readonly NavItem[])[] = [
  [
    {
      id: 'requests',
      icon: '📥',
      label: 'בקשות',
      hint: 'כל מה שממתין לאישור: מסלולים עצמאיים ובקשות טוקנים',
      count: waitingRequests,
      view: later(async () => (await import('./requests/view.ts')).requestsView),
    },
    {
      id: 'coaches',
      icon: '👥',
      label: 'מאמנים',
      count: () => coachList().filter(({ role }) => role === 'pending').length,
      view: later(async () => (await import('./coaches/view.ts')).coachesView),
    },
    {
      id: 'reports',
      icon: '🚩',
      label: 'דיווחים',
      count: reportedPosts,
      view: later(async () => (await import('./reports/view.ts')).reportsView),
    },
    {
      id: 'sponsors',
      icon: '🤝',
      label: 'הפניות מאמנים',
      hint: 'מאמנים שמפנים מתאמנים לליווי',
      view: later(async () => (await import('./sponsors/view.ts')).sponsorsView),
    },
    {
      id: 'channels',
      icon: '📊',
      label: 'דרכי הגעה',
      view: later(async () => (await import('./channels/view.ts')).channelsView),
    },
    {
      id: 'activity',
      icon: '🛡️',
      label: 'פעילות',
      view: later(async () => (await import('./activity/view.ts')).activityView),
    },
    {
      id: 'records',
      icon: '🏆',
      label: 'שיאים',
      run: async () => (await import('./records/records.ts')).openRecords(),
    },
    {
      id: 'shop',
      icon: '🎤',
      label: 'פרזנטורים ועמלות',
      hint: 'פרזנטורים עצמאיים ועמלות מהחנות',
      count: () => openOrders.of(wholePage)?.length ?? 0,
      view: later(async () => (await import('./shop/view.ts')).shopView),
    },
  ],
  [
    {
      id: 'exercises',
      icon: '💪',
      label: 'תרגילים',
      isToggle: true,
      view: later(async () => (await import('./libraries/exercises.ts')).exercisesView),
    },
    {
      id: 'recipes',
      icon: '🍳',
      label: 'מתכונים',
      isToggle: true,
      view: later(async () => (await import('./libraries/recipes.ts')).recipesView),
    },
    {
      id: 'foods',
      icon: '🥦',
      label: 'מזון',
      isToggle: true,
      view: later(async () => (await import('./libraries/foods.ts')).foodsView),
    },
  ],
  [
    { id: 'coach', icon: '🎓', label: 'מאמן', run: openOwnPanel },
    { id: 'trainee', icon: '👤', label: 'מתאמן', run: () => location.assign('/dashboard/') },
    {
      id: 'database',
      icon: '🗄️',
      label: 'DB',
      hint: 'הגדרת טבלאות DB חדשות',
      run: async () => (await import('./database/setup.ts')).showDbSetupModal(),
    },
    { id: 'out', icon: '🚪', label: 'יציאה', run: () => signOut() },
  ],
]

/**
 * Opens the owner's coach panel, which has their bell and their trainees' chats. It admits only coaches, so the first
 * visit makes the owner one, named so that trainees know who writes until the owner enters a name.
 */
async function openOwnPanel(): Promise<void> {
  const email = settings.adminEmail
  const coaches = sb.from('coaches')
  const known = await coaches.select('name').eq('email', email).maybeOne()
  const name = 'מנהל המערכת'
  const named = () =>
    known.data ? coaches.update({ name }).eq('email', email) : coaches.insert({ email, role: 'admin', name })
  const { error } = known.error || known.data?.name?.trim() ? known : await named()
  if (error && !isThereAlready(error)) toast(`שגיאה: ${error.message}`, 'err')
  else location.assign('/coach/')
}

/** Opens a coach's card from any screen. */
export async function openCoach(email: string): Promise<boolean> {
  const { coachesView, showCoach } = await import('./coaches/view.ts')
  const isShown = await show({ id: 'coaches', view: coachesView })
  if (isShown) showCoach(email)
  changed()
  return isShown
}

/** Items at the bottom of a phone's screen, beside the list of trainees. The others are behind "עוד". */
export const AT_HAND = ['requests', 'coaches']
