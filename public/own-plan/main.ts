/**
 * The page on which trainees without a coach write their own plan and menu, in the editors that coaches use. It shows
 * their credits, and leads back to the trainee's app.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Failure } from '../../backend/client/client.ts'
import { isFrozen } from '../../domain/calendar.ts'
import { hasAutoRenewal } from '../../domain/coaching-period.ts'
import { creditsText } from '../../domain/credits.ts'
import { asksForDoctor } from '../../domain/declared-health.ts'
import { sb } from '../backend.ts'
import { gate } from '../brand/gate.ts'
import { remember, remembered } from '../device/memory.ts'
import { errorLine, loadRow } from '../rows/load-row.ts'
import { reading } from '../rows/reading.ts'
import { whenAddressChanges } from '../session/address.ts'
import { goToSignIn } from '../session/sign-out.ts'
import { watchSession } from '../session/watch.ts'
import { newestDeclaration } from '../shared/ai/ask-ai.ts'
import { hasRunningBuilds } from '../shared/ai/builds.ts'
import { refundOpenCharges, setBalance, setPaymentMessages, wallet } from '../shared/credits/wallet.ts'
import { waitForLibrary } from '../shared/libraries/late.ts'
import { loadLibraries } from '../shared/libraries/load.ts'
import { menuEditor, menuHead } from '../shared/menu-editor/editor.ts'
import { readMenu, setOpen } from '../shared/menu-editor/menu.ts'
import { saveNutrition, waitsForButton } from '../shared/menu-editor/saving.ts'
import { planEditor, planHead } from '../shared/training-editor/editor.ts'
import { isUnsaved, readTraining } from '../shared/training-editor/plan.ts'
import { saveTraining } from '../shared/training-editor/saving.ts'
import { ask, choose } from '../ui/ask.ts'
import { press } from '../ui/button.ts'
import { draw, drawnBy, redraw } from '../ui/draw.ts'
import { foldCard, jumpTo } from '../ui/fold.ts'
import { hideLoader } from '../ui/loading.ts'
import { toast } from '../ui/toast.ts'
import { flushEditors, hasUnsaved } from '../ui/unsaved.ts'
import { buildMenu, menuBuilderOf, menuRequestOf, planBuilderOf } from './builders.ts'
import { ownRow } from './first.ts'
import { currentSelf, hasFailed, type Self, setSelf } from './self.ts'
import './page.css'

const TRAINEE_APP = '/dashboard/'
/** The builder card keeps its request here. Any other link only fills in the request, and spends no credits. */
const HANDED_OVER = 'zv_self_build'

let failure: Failure | null = null

function page(): unknown {
  const self = currentSelf()
  if (failure) return notRead(failure)
  return self ? editors(self) : nothing
}

const notRead = (error: Failure): TemplateResult =>
  gate(
    'הטעינה לא הושלמה',
    html`
      <div class="stack" role="alert">
        <p class="quiet">תקלה זמנית — התוכנית שלך שמורה.</p>
        <button class="button main tall" @click=${() => location.reload()}>נסה שוב</button>
        <small class="quiet"><bdi dir="ltr">${errorLine(error)}</bdi></small>
      </div>`,
    '⚠️',
  )

const editors = (self: Self): TemplateResult => html`
  <header class="top-bar" id="self-head">
    <button class="button bare" @click=${press(selfBack)}>→ חזרה</button>
    <div class="title">
      <h1>✏️ התוכנית שלי</h1>
      <small class="quiet">עריכה ידנית בחינם · הסוכן בטוקנים</small>
    </div>
    <b class="tone good">🎟️ ${creditsText(wallet.balance ?? 0)}</b>
    <nav class="buttons" aria-label="מעבר מהיר">
      <button class="button small" @click=${() => jumpTo('training')}>🏋️ אימון</button>
      <button class="button small" @click=${() => jumpTo('menu')}>🥗 תזונה</button>
    </nav>
    ${
      hasFailed(self)
        ? html`<p class="tone warn" role="alert">⚠️ הטעינה לא הושלמה — <a href="">רענן</a> לפני עריכה.</p>`
        : nothing
    }
  </header>
  <main class="page" id="self-editors">
    ${foldCard({
      ...planHead(self.plan),
      startsOpen: true,
      body: () => planEditor(self.plan, () => (self.plan.page.mayEdit() ? planBuilderOf(self) : nothing)),
    })}
    ${self.plan.page.mayEdit() || hasFailed(self) ? menu(self) : nothing}
  </main>`

/** Rendered only once the plan above it has loaded, which would push it down. */
const menu = (self: Self): TemplateResult =>
  foldCard({
    ...menuHead(self.menu),
    startsOpen: true,
    body: () => [
      doctorFirst(self),
      menuEditor(self.menu),
      self.menu.page.mayEdit() ? menuBuilderOf(self) : nothing,
    ],
  })

const declaration = reading(({ me }: Self) => newestDeclaration(me.email))

/** Nobody else looks at the menus that these trainees build. */
const doctorFirst = (self: Self): TemplateResult | typeof nothing =>
  asksForDoctor(declaration.of(self)?.[0]?.answers)
    ? html`<p class="tone warn">⚠️ ענית "כן" בהצהרת הבריאות. לפני שאוכלים לפי תפריט חדש, כדאי להתייעץ עם רופא.</p>`
    : nothing

async function start(): Promise<void> {
  const session = await sb.auth.session()
  if (!session) return goToSignIn()
  const { email } = session
  const { data: row, error } = await loadRow(() => ownRow(email), sb.auth.renew)
  if (error) {
    if (!(await sb.auth.session())) return goToSignIn()
    failure = error
    redraw()
    return hideLoader()
  }
  // A trainee with a coach has no plan to edit here: the coach writes it. Somebody with a coach panel may first have to
  // sign in by a mailed link, and the trainee's app says so. After the end of the track, it offers the renewal.
  if (row?.client_type !== 'freelancer' || row.is_asked || hasEnded(row)) return location.replace(TRAINEE_APP)

  setPaymentMessages({
    notCharged: (why) => toast(`לא ניתן לחייב: ${why}`, 'err'),
    lacking: (label, balance) => toast(`אין מספיק טוקנים ל${label} · יתרה ${balance}`, 'err'),
  })
  addEventListener(
    'beforeunload',
    (event) => !leaves && (hasUnsaved() || hasRunningBuilds()) && event.preventDefault(),
  )
  setBalance(row.tokens_balance ?? 0)
  const self = setSelf(row)
  watchSession(() => self.me.email)
  whenAddressChanges((current) => {
    self.me.email = current
  })
  document.addEventListener('visibilitychange', () => document.hidden || reloadBalance(self))
  redraw()
  hideLoader()
  void refundOpenCharges()
  void declaration.load(self)
  const plans = Promise.all([readTraining(self.plan), readMenu(self.menu)])
  loadLibraries(self.me, plans)
  await plans
  if (hasFailed(self)) toast('הטעינה לא הושלמה — רענן את העמוד', 'err')
  await selfAutoBuild(self)
}

/** A track ends at 00:00 UTC of its last day, as in the trainee's app, unless it renews by itself. */
const hasEnded = (row: Self['row']): boolean =>
  Date.parse(row.coaching_end) <= Date.now() && (!hasAutoRenewal(row) || isFrozen(row.frozen_until))

/** The page stays open for days, while the platform's owner grants credits and the trainee's app spends them. */
async function reloadBalance({ me }: Self): Promise<void> {
  const { balance } = wallet
  const { data: row } = await ownRow(me.email)
  if (row && hasEnded(row) && !hasUnsaved()) return location.replace(TRAINEE_APP)
  // A charge made in the meantime has brought a newer balance.
  if (row && wallet.balance === balance) setBalance(row.tokens_balance ?? 0)
}

const GOALS = ['cut', 'mass', 'recomp']

/**
 * Builds the menu that the trainee's app asked for. Clears the address first, so that a reload doesn't pay again. After a
 * failed read the request stays in the address, and the reload builds the menu.
 */
async function selfAutoBuild(self: Self): Promise<void> {
  if (!self.menu.page.mayEdit()) return
  const { search } = location
  const parameters = new URLSearchParams(search)
  history.replaceState(history.state, '', location.pathname)
  const isHandedOver = remembered(HANDED_OVER) === search
  remember(HANDED_OVER, null)
  if (parameters.get('build') !== 'nutrition') return
  const goal = parameters.get('goal') ?? ''
  if (GOALS.includes(goal))
    setOpen(self.menu, { goal: { chosen: goal, cardGoal: self.menu.page.targets().goal } })
  menuRequestOf(self).text = parameters.get('req')?.trim() || 'בנה לי תפריט תזונה יומי מלא'
  redraw() // renders the menu, to which the page jumps
  jumpTo('menu-ai')
  if (isHandedOver) await buildMenu(self)
}

/** The menu that could not be saved at the last attempt to leave. */
let stayedWith: unknown = null
/** The trainee has decided about unsaved changes: the browser doesn't ask again. */
let leaves = false

/** Leaves the page. If the menu can't be saved, the first press only says so, and a second one leaves all the same. */
async function selfBack(): Promise<void> {
  const self = currentSelf()!
  const stops = 'לצאת באמצע הבנייה?\nהיא תיפסק, והטוקנים יוחזרו אוטומטית בהמשך.'
  if (hasRunningBuilds() && !(await ask(stops, { yes: 'יציאה', no: 'הישאר', danger: true }))) return
  const failed = () => toast('השמירה נכשלה — השינויים עדיין על המסך', 'err')
  if (hasUnsaved()) await waitForLibrary(self.menu.page.library)
  if (!(await flushEditors()) && stayedWith !== self.menu.now) {
    stayedWith = self.menu.now
    return failed()
  }
  const isSaved = await mayLeave(self)
  if (isSaved === null) return
  if (!isSaved) return failed()
  leaves = true
  location.assign(TRAINEE_APP)
}

/** False if a plan or menu could not be saved, null if the trainee stays. */
async function mayLeave({ plan, menu }: Self): Promise<boolean | null> {
  const isPlanUnsaved = isUnsaved(plan) && plan.page.mayEdit()
  if (!isPlanUnsaved && !waitsForButton(menu)) return true
  const what = isPlanUnsaved ? 'יש שינויים באימון' : 'יש שינויים בתפריט'
  const answer = await choose<'leave' | 'save'>(`${what} שעוד לא נשמרו. לשמור לפני היציאה?`, [
    ['leave', 'צא בלי לשמור'],
    ['save', 'שמור וצא'],
  ])
  if (answer !== 'save') return answer && true
  const areSaved = await Promise.all([
    !isPlanUnsaved || saveTraining(plan, true),
    !waitsForButton(menu) || saveNutrition(menu, true),
  ])
  return areSaved.every(Boolean)
}

drawnBy(() => draw('page', page()))
void start()
