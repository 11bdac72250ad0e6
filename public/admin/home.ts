/** The first screen: what waits for the owner, with a count and a link for each. */
import { html, type TemplateResult } from 'lit-html'
import { settings } from '../settings.ts'
import { press } from '../ui/button.ts'
import { changed } from '../ui/draw.ts'
import { loadFailed } from '../ui/loading.ts'
import { noCoachYet, openAddCoachModal } from './coaches/add.ts'
import { hasLostCoach, LOST_COACH } from './find.ts'
import { navigation } from './navigation.ts'
import { coaches, coachList, trainees, wholePage } from './people.ts'
import {
  freelancers,
  readWaiting,
  reportedPosts,
  reports,
  tokenRequests,
  unreadChats,
  unverifiedForms,
  waitingFreelancers,
  waitingLists,
} from './requests/waiting.ts'
import { show } from './screen.ts'
import { countOrders } from './shop/open-orders.ts'
import { openSearch } from './trainees/list.ts'

/**
 * One line of the list. The label is also its key in the remembered order, so no two lines may
 * share one.
 */
interface Waiting {
  icon: string
  label: string
  /** Undefined until it has loaded. */
  count?: number
  /** The id of the navigation item to open, or what else a press does. */
  opens: string | (() => unknown)
}

/**
 * Each count must stay undefined until its list is known. An empty list is truthy, so a loaded
 * list without matches gives 0, while one that has not loaded gives undefined.
 */
const waiting = (): readonly Waiting[] => [
  {
    icon: '⏳',
    label: 'מאמנים שממתינים לאישור',
    count: coaches.of(wholePage) && coachList().filter(({ role }) => role === 'pending').length,
    opens: 'coaches',
  },
  {
    icon: '🧍',
    label: 'בקשות מסלול עצמאי',
    count: freelancers.of(wholePage) && waitingFreelancers().length,
    opens: 'requests',
  },
  { icon: '🎟️', label: 'בקשות טוקנים', count: tokenRequests.of(wholePage)?.length, opens: 'requests' },
  { icon: '🚩', label: 'פוסטים שדווחו', count: reports.of(wholePage) && reportedPosts(), opens: 'reports' },
  {
    icon: '🛒',
    label: 'הזמנות שממתינות לתשלום',
    count: countOrders('submitted'),
    opens: 'shop',
  },
  {
    icon: '📦',
    label: 'הזמנות ששולמו וממתינות למשלוח',
    count: countOrders('paid'),
    opens: 'shop',
  },
  {
    icon: '💬',
    label: 'מתאמנים שמחכים לתשובה שלך',
    count: unreadChats.of(wholePage),
    opens: 'coach',
  },
  {
    icon: '📋',
    label: 'שאלונים שממתינים לאימות תשלום',
    count: unverifiedForms.of(wholePage)?.length,
    opens: 'coach',
  },
  {
    icon: '👤',
    label: 'מתאמנים שהמאמן שלהם הוסר',
    count: coaches.of(wholePage) && trainees.of(wholePage)?.filter(hasLostCoach).length,
    // A function instead of an id, because this leads to a search in the trainee list and not to a
    // screen.
    opens: () => openSearch(LOST_COACH),
  },
]

/** In ms. Lists that load within this time appear together. Later ones are added below them, so that no line moves. */
const TIMEOUT = 2000
/**
 * Counted from the loading of the module, not from each visit. Whoever comes back to this screen
 * later sees at once whatever has loaded.
 */
const openedAt = Date.now()
// The passing of time redraws nothing by itself, so lists that are ready would go on waiting for a
// slow one.
setTimeout(changed, TIMEOUT)
/**
 * Labels are never removed. A line that drops to zero and fills again returns to its former place.
 */
const listed: string[] = []

function inOrder(some: readonly Waiting[]): readonly Waiting[] {
  // If the orders appear first and the coaches load later, the labels are stored as orders,
  // coaches. The coaches then stand below, although waiting() names them first.
  for (const { label } of some) if (!listed.includes(label)) listed.push(label)
  return some.toSorted((a, b) => listed.indexOf(a.label) - listed.indexOf(b.label))
}

export function home(): TemplateResult {
  const all = waiting()
  // Zero counts as known; only undefined does not.
  const isKnown = all.every(({ count }) => count !== undefined)
  const isShown = isKnown || Date.now() - openedAt > TIMEOUT
  // Drops both zero and unknown counts. Before it is time to show, inOrder is not called, so the
  // order in which lists happen to load is not recorded.
  const some = isShown ? inOrder(all.filter(({ count }) => count)) : []
  // One failure is enough for the message, which appears below the lines that did load. While a
  // count is unknown, the screen does not claim that nothing waits.
  const hasFailed = [coaches, trainees, ...waitingLists].some((list) => list.failure(wholePage))
  return html`
    <div class="stack" id="waiting">
      <p class="quiet">← בחר לקוח מהרשימה</p>
      <section class="card">
        <h2>מה מחכה לך</h2>
        ${
          some.length
            ? html`<ul class="list">${some.map(row)}</ul>`
            : isKnown
              ? coachList().some(({ email }) => email !== settings.adminEmail)
                ? html`<p>✅ שום דבר לא ממתין</p>`
                : html`${noCoachYet}<button class="button" @click=${openAddCoachModal}>+ הוסף מאמן</button>`
              : hasFailed
                ? ''
                : html`<p class="quiet" role="status">טוען...</p>`
        }
        ${hasFailed ? loadFailed(() => Promise.all([readWaiting(), coaches.load(wholePage), trainees.load(wholePage)]), 'חלק מהרשימות לא נטענו') : ''}
      </section>
    </div>`
}

const row = ({ icon, label, count, opens }: Waiting): TemplateResult => html`
  <li><button class="item" @click=${press(() => open(opens))}>
    <span aria-hidden="true">${icon}</span><b class="grow">${label}</b><span class="count">${count}</span>
  </button></li>`

function open(opens: Waiting['opens']): unknown {
  if (typeof opens !== 'string') return opens()
  const item = navigation.flat().find(({ id }) => id === opens)
  // An item without a view runs its action instead. An id that the navigation lacks does nothing.
  return item?.view ? show({ id: opens, view: item.view }) : item?.run?.()
}
