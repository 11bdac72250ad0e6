/** The self-serve builder. The AI builds a plan here, and a menu in the editor, paid with the trainee's credits. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { missingDetails } from '../../../../domain/body-facts.ts'
import { creditsText, MENU_COST, PLAN_COST } from '../../../../domain/credits.ts'
import { adviceOnMenu } from '../../../../domain/fat-loss.ts'
import { goalAsked, goalWord } from '../../../../domain/goal.ts'
import { caloriesWritten } from '../../../../domain/nutrition/menu-request.ts'
import { CREDIT_PACK, selfServeTermsVersion } from '../../../../domain/self-serve.ts'
import { FOCUS_HE } from '../../../../domain/training/plan-request.ts'
import { sb } from '../../../backend.ts'
import { inAppShell } from '../../../device/app-shell.ts'
import { remember } from '../../../device/memory.ts'
import { once, storedBefore } from '../../../rows/once.ts'
import { hasRunningBuilds, isBuilding, progressOf } from '../../../shared/ai/builds.ts'
import { refundOpenCharges, setBalance, setPaymentMessages, wallet } from '../../../shared/credits/wallet.ts'
import { planPickers } from '../../../shared/plan-builder/box.ts'
import { planBuild } from '../../../shared/plan-builder/build.ts'
import { askNumber } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { textArea } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { status } from '../../../ui/loading.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { openProfile } from '../../app/profile/open.ts'
import { goTrainingPlan } from '../../go.ts'
import { trainingPlanLocal } from '../../read.ts'
import { app, changeOwnTrainee, ownTrainee } from '../../state.ts'
import { buildPlan } from './build-plan.ts'
import { openRecommended } from './recommended.ts'
import {
  type BuilderState,
  GOALS,
  type Goal,
  isGoal,
  menuGoal,
  newBuilderState,
  profileGoal,
  tell,
} from './state.ts'

/** Call once, when the card is first shown. Returns its view. */
export function openBuilder(): () => TemplateResult {
  // Created once and captured by the returned view, so the typed wishes, the chosen goal and the
  // last message survive each redraw.
  const state = newBuilderState()
  // The wallet reports payment problems through these callbacks, which put them into this card's
  // own message line.
  setPaymentMessages({
    notCharged: (why) => tell(state, `לא ניתן לחייב: ${why}`, 'err'),
    lacking: (_label, balance) => tell(state, `אין מספיק טוקנים · יתרה ${balance}`, 'err'),
  })
  followBalance()
  // Not awaited, so the card appears without waiting for the refunds.
  void refundOpenCharges()
  // Makes the browser ask before the page closes during a build. The listener is not removed, so a
  // second call of `openBuilder` would add another.
  addEventListener('beforeunload', (event) => hasRunningBuilds() && event.preventDefault())
  return () => {
    // Runs at each redraw, which is how a changed trainee row reaches the wallet.
    followBalance()
    return builderCard(state)
  }
}

/** The balance in the trainee's row when it last changed. */
let stored: number | undefined

/** Shows credits that the platform's owner has granted since the app was opened. */
function followBalance(): void {
  // The row is compared with its own last value, not with the wallet, because the wallet may
  // already be ahead of it. If the row says 50 and the wallet has gone down to 40, a redraw must
  // not bring back the 50. Once the row changes to 140, that number replaces the wallet's. At the
  // first call `stored` is undefined, so even a balance of 0 is passed on.
  const now = app.clientData?.tokens_balance ?? 0
  if (now === stored) return
  stored = now
  setBalance(now)
}

const balance = (): number => wallet.balance ?? 0

const FOCUSES = Object.entries(FOCUS_HE).map(([key, name]) => [key, `דגש ${name}`] as const)

/** Closed once there is a plan, because the plan's own button then comes first. */
function builderCard(state: BuilderState): TemplateResult {
  const credits = html`<b class="tone good">🎟️ ${creditsText(balance())}</b>`
  return fold({
    id: 'fl-builder',
    icon: '⚡',
    title: 'בנה לעצמך',
    summary: credits,
    tools: credits,
    startsOpen: !trainingPlanLocal().length,
    forgets: true,
    body: () => builder(state),
  })
}

/**
 * Missing details disable both build buttons. The emphasis `main` moves with the next step: the
 * details form while something is missing, then the plan button, and the link to the plan once
 * there is one.
 */
function builder(state: BuilderState): TemplateResult {
  const { waiver_version, email } = app.clientData!
  const { request } = state
  const hasPlan = trainingPlanLocal().length > 0
  const goal = menuGoal(state)
  // `buildPlan` derives its build from the same email, so the progress shown here belongs to the
  // build it started. A message in the request hides that progress, which is why `buildPlan`
  // clears the message before it orders.
  const build = planBuild(email)
  const builds = isBuilding(build)
  const missing = missingDetails(app.clientData!)
  return html`
    <div class="stack">
      ${waiver_version ? nothing : terms(state)}
      ${missing ? detailsForm(missing) : nothing}
      ${planPickers(request, app.clientData!, FOCUSES)}
      ${choice<Goal>({
        label: '🎯 מטרה לתפריט',
        chosen: goal,
        choices: Object.entries(GOALS) as [Goal, string][],
        choose: (goal) => update(state, { goal }),
      })}
      ${goalHint(goal)}
      ${textArea({
        label: 'מה עוד חשוב לדעת?',
        placeholder: 'משהו נוסף? פציעות, ציוד, העדפות מזון...',
        rows: 2,
        maxLength: 2000,
        value: request.text,
        input(text) {
          request.text = text
        },
      })}
      <div class="buttons">
        <button class="button" ?disabled=${!!missing} @click=${press(() => buildMenu(state))}>🥗 בנה תפריט</button>
        <button class=${`button ${hasPlan || missing ? '' : 'main'}`} ?disabled=${builds || !!missing} @click=${press(() => buildPlan(state))}>${builds ? '⏳ בונה...' : '🏋️ בנה תוכנית אימונים'}</button>
      </div>
      <small class="quiet">${PLAN_COST} טוקנים לתוכנית · ${MENU_COST} לתפריט</small>
      ${request.message ? status(request.message.text, request.message.kind) : status(progressOf(build), builds ? 'busy' : 'info')}
      ${hasPlan ? html`<button class=${`button ${missing ? '' : 'main'}`} @click=${goTrainingPlan}>לתוכנית ←</button>` : nothing}
      <a class="button tall" href="/own-plan/" @click=${(event: Event) => mustWaitForBuild() && event.preventDefault()}><span>✏️ פתח את העורך — בנה ותקן בעצמך<br><small class="quiet">ידני · בלי טוקנים · גם עריכה של מה שהסוכן בנה</small></span></a>
      <div class="buttons">
        <button class="button bare" @click=${openRecommended}>⭐ מאמנים מומלצים</button>
        ${inAppShell() ? nothing : html`<button class="button bare" @click=${press(() => requestCredits(state))}>🎟️ בקש טוקנים</button>`}
      </div>
    </div>`
}

const detailsForm = (missing: string): TemplateResult => html`
  <div class="row wrap">
    <p class="grow tone warn">כדי שהתוכנית והתפריט יתאימו לך, מלא קודם: ${missing}.</p>
    <button class="button main" @click=${press(openProfile)}>👤 הפרטים שלי</button>
  </div>`

/**
 * The order of the cases matters: no goal chosen, then the same goal as in the profile, then a
 * different one. The warning appears only if the profile holds another menu goal, as with `cut`
 * there and `mass` chosen here. A profile goal that `isGoal` rejects, or an empty one, gets the
 * neutral hint.
 */
function goalHint(goal: Goal | null): TemplateResult {
  const inProfile = profileGoal()
  if (!goal) return html`<small class="quiet">בחר מטרה לתפריט</small>`
  if (goal === inProfile) return html`<small class="tone good">✓ לפי הפרופיל שלך</small>`
  return isGoal(inProfile)
    ? html`<small class="tone warn">⚠️ בפרופיל: ${goalWord(inProfile)} · התפריט הזה ייבנה ל${goalWord(goal)}</small>`
    : html`<small class="quiet">התפריט ייבנה ל${goalWord(goal)}</small>`
}

/** For accounts created before the terms existed. */
const terms = (state: BuilderState): TemplateResult => html`
  <div class="row wrap">
    <p class="grow">📄 נשאר לאשר את <a href=${`/freelancer-terms/?plan=${app.clientData?.freelancer_plan ?? ''}`} target="_blank">תקנון המסלול העצמאי</a></p>
    <button class="button small" @click=${press(() => signWaiver(state))}>קראתי ואני מאשר</button>
  </div>`

async function signWaiver(state: BuilderState): Promise<void> {
  const version = selfServeTermsVersion(app.clientData?.freelancer_plan)
  const { error } = await sb.rpc('sign_waiver', { p_version: version })
  if (error) return tell(state, `האישור לא נשמר: ${error.message}`, 'err')
  // Changes the local row only after the server has accepted, and with the same version. A row
  // with a version makes the terms line disappear from the card.
  changeOwnTrainee({ waiver_version: version })
  tell(state, 'התקנון אושר ✓', 'ok')
}

/** Returns whether a build is running, and says so: leaving the page would end one that is already paid for. */
function mustWaitForBuild(): boolean {
  // Asks about all running builds, not just this trainee's plan, the same test as the
  // `beforeunload` listener makes.
  if (hasRunningBuilds()) toast('התוכנית עוד נבנית — אפשר לעבור לעורך כשתהיה מוכנה', 'info')
  return hasRunningBuilds()
}

/**
 * Opens the editor, which builds the menu. The request kept on the device lets it start at once: any other link only
 * fills in the request and spends no credits.
 */
async function buildMenu(state: BuilderState): Promise<void> {
  // The checks run from the trainee's own input to the balance, and each one stops before anything
  // is remembered or opened. No credits are taken in this function.
  const { request } = state
  const goal = menuGoal(state)
  if (!goal) return tell(state, 'בחר מטרה לתפריט', 'err')
  const wishes = request.text.trim()
  // Looks at the goal written in the free text as well as the chosen one, so choosing `mass` while
  // asking for fat loss in words is still checked. Any advice that comes back stops the menu.
  const advice = adviceOnMenu(app.clientData!, {
    goals: [goal, goalAsked(wishes)],
    calories: caloriesWritten(wishes),
  })
  if (advice) return tell(state, `${advice} תפריט לירידה בשומן לא נבנה, ולא חויבת.`, 'err')
  if (mustWaitForBuild()) return
  // The trainee's row is loaded again only if the credits seem too few, since some may have been
  // granted meanwhile. `followBalance` has to come between the load and the second check, because
  // `balance` reads the wallet and not the row.
  if (balance() < MENU_COST) {
    await ownTrainee.load(app)
    followBalance()
  }
  if (balance() < MENU_COST) return tell(state, `אין מספיק טוקנים · יתרה ${balance()}`, 'err')
  // Empty wishes spread to nothing, so `req` is left out. Goal `mass` with the wishes "no fish"
  // gives `?build=nutrition&goal=mass&req=no+fish`.
  const search = `?${new URLSearchParams({ build: 'nutrition', goal, ...(wishes && { req: wishes }) })}`
  // Has to be stored before the page is left, and must be exactly the string that goes into the
  // address.
  remember('zv_self_build', search)
  location.assign(`/own-plan/${search}`)
}

async function requestCredits(state: BuilderState): Promise<void> {
  const question = `כמה חבילות טוקנים? (חבילה = ${CREDIT_PACK.tokens} טוקנים ב-${CREDIT_PACK.price} ש"ח)`
  const packs = await askNumber(question, { value: 1, whole: true, step: 1, min: 1, max: CREDIT_PACK.most })
  // Null means that the question was cancelled, so no request is sent.
  if (packs === null) return
  const answer = await once(sb.rpc('request_client_tokens', { p_packs: packs }))
  // The request also counts as sent if the answer has no data but `storedBefore` finds an earlier
  // one in it. The error is shown only if neither gives anything.
  const sent = answer.data ?? storedBefore(answer)
  if (!sent) return tell(state, `הבקשה לא נשלחה: ${answer.error?.message}`, 'err')
  // The amounts in the message come from the stored request, not from multiplying the packs here,
  // so the trainee is told what was recorded.
  const { tokens, price } = sent as { tokens: number; price: number }
  tell(state, `הבקשה נשלחה — ${tokens} טוקנים, ${price} ש"ח. שלח/י את התשלום בביט ונאשר.`, 'ok')
}
