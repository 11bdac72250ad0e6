/** "המאמן השני": builds a training plan and a menu at the same time, from three choices. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../../domain/address.ts'
import { MENU_COST, PLAN_COST } from '../../../../domain/credits.ts'
import { adviceAgainstFatLoss } from '../../../../domain/fat-loss.ts'
import { goalWord } from '../../../../domain/goal.ts'
import { menuGoalOf } from '../../../../domain/nutrition/menu-goal.ts'
import { isBuilding } from '../../../shared/ai/builds.ts'
import { type StatusMessage, showMessageIn } from '../../../shared/ai/request-box.ts'
import { type MenuEnded, menuBuild } from '../../../shared/menu-builder/build.ts'
import { isUnsaved as isMenuUnsaved, setOpen } from '../../../shared/menu-editor/menu.ts'
import { saveNutrition } from '../../../shared/menu-editor/saving.ts'
import { asNewPlan, planBuild } from '../../../shared/plan-builder/build.ts'
import { isUnsaved as isPlanUnsaved } from '../../../shared/training-editor/plan.ts'
import { saveTraining } from '../../../shared/training-editor/saving.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed, update } from '../../../ui/draw.ts'
import { bindChange, bindInput, selectField, textArea } from '../../../ui/field.ts'
import { jumpTo } from '../../../ui/fold.ts'
import { status } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { type Card, openCardOf, whenLeft } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { buildMenuFor, mayTakeMenu, menuRequestOf } from '../../food/menu/builder.ts'
import { menuOf } from '../../food/menu/menu.ts'
import { formOf } from '../../profile-form.ts'
import { buildPlanFor, planRequestOf } from '../plan/builder.ts'
import { mayTakeDays, planOf } from '../plan/plan.ts'

const GOALS = [
  ['mass', 'מסה'],
  ['cut', 'חיטוב'],
  ['recomp', 'ריקומפוזיציה'],
  ['powerlifting', 'פאוורליפטינג'],
] as const

const DAYS = [3, 4, 5, 6]

/** One opening of the window. */
interface QuickGen {
  card: Card
  sheet?: Dialog
  /** Empty until the coach has chosen one, if the card has none. */
  goal: (typeof GOALS)[number][0] | ''
  /** Why nothing was built: there is no goal. */
  mistake: string | null
  days: number
  limits: string
  /** When the builds started, in ms since 1970. Null while none is running. */
  since: number | null
  message: StatusMessage | null
}

export function openQuickGen(card: Card): void {
  if (!requireEdit()) return
  const { goal: onCard } = formOf(card).typed
  const current = onCard === 'peak_week' ? 'cut' : onCard
  const [goal] = GOALS.find(([key]) => key === current) ?? ['' as const]
  const quick: QuickGen = { card, goal, mistake: null, days: 4, limits: '', since: null, message: null }
  const note = 'המוח השני שלך — בונה אימון + תפריט מלאים בשניות'
  quick.sheet = openSheet({ title: '🧠 המאמן השני', note }, () => view(quick))
}

const secondsSince = (since: number): string => ((Date.now() - since) / 1000).toFixed(1)

/** Names no allergies: the text behind it may be about anything else. */
const LIMITS = 'מגבלות רפואיות / העדפות'

function view(quick: QuickGen): TemplateResult {
  const { card, goal, mistake, since, message } = quick
  const advice = goal === 'cut' ? adviceAgainstFatLoss(formOf(card).typed) : null
  const builds = since !== null || isBuilding(planBuild(card.email)) || isBuilding(menuBuild(card.email))
  return html`
    <div class="grid">
      ${selectField<QuickGen['goal']>({
        label: 'מטרה',
        choices: goal ? GOALS : [['', 'בחר מטרה'], ...GOALS],
        error: goal ? null : mistake,
        ...bindChange(quick, 'goal'),
      })}
      ${selectField({
        label: 'ימי אימון בשבוע',
        choices: DAYS.map((count): [number, string] => [count, String(count)]),
        ...bindChange(quick, 'days'),
      })}
    </div>
    ${advice ? html`<p class="tone warn">⚠️ ${advice}</p>` : nothing}
    ${textArea({
      label: `${LIMITS} (חופשי)`,
      placeholder: 'למשל: כאב בכתף שמאל, בלי חלב...',
      ...bindInput(quick, 'limits'),
    })}
    ${
      since === null
        ? status(message?.text, message?.kind)
        : html`
          <div class="row">
            ${status('⚡ בונה אימון + תפריט במקביל...', 'busy')}
            <span class="num quiet" dir="ltr" aria-hidden="true">${secondsSince(since)}s</span>
          </div>`
    }
    <footer class="buttons">
      <button type="button" class="button main" aria-disabled=${builds} @click=${press(() => runQuickGen(quick))}>
        ${builds ? '⏳ בונה...' : '⚡ בנה תוכנית מלאה'}
      </button>
      ${builds ? nothing : html`<span class="quiet">${PLAN_COST + MENU_COST} טוקנים</span>`}
    </footer>`
}

async function runQuickGen(quick: QuickGen): Promise<void> {
  const { card, sheet } = quick
  if (!mayTakeDays(card) || !mayTakeMenu(card))
    return showMessageIn(quick, 'פתח קודם מתאמן (העורכים לא נטענו)', 'err')
  if (!quick.goal) return update(quick, { mistake: 'לאיזו מטרה לבנות? בחר, ולחץ שוב.' })
  fillRequests(quick)
  const began = Date.now()
  quick.since = began
  const ticker = setInterval(changed, 200)
  const built = await Promise.all([
    asNewPlan(planRequestOf(card), () => buildPlanFor(card)),
    buildMenuFor(card),
  ]).finally(() => {
    clearInterval(ticker)
    update(quick, { since: null })
  })
  const [isPlanBuilt, menu] = built
  const open = openCardOf(card)
  // The builders have said so too, but the menu's notice has just replaced the plan's.
  if (!open && menu && !isPlanBuilt) return toast(lostWords(card), 'err', { seconds: 8 })
  if (!isPlanBuilt && !menu)
    return tell(quick, `הבנייה נכשלה — ${planRequestOf(card).refused ?? 'נסה שוב'}`, 'err')
  const seconds = secondsSince(began)
  const [ofPlan, ofMenu] = [planRequestOf(card).warning, menuRequestOf(card).warning]
  const markOf = (isBuilt: boolean, warning: string | null) => (isBuilt ? (warning ? '⚠' : '✓') : '✗')
  const marks = `אימון ${markOf(isPlanBuilt, ofPlan)} · תפריט ${markOf(!!menu, ofMenu)}`
  const warnings = [ofPlan, ofMenu].filter(Boolean)
  const kind = warnings.length ? 'warn' : 'ok'
  const done = `${warnings.length ? '⚠' : '✓'} מוכן תוך ${seconds} שניות (${marks})`
  if (!open || !waits(open, isPlanBuilt, menu)) return tell(quick, [done, ...warnings].join('\n'), kind)
  showMessageIn(quick, done, kind)

  await untilFree(sheet!, open)
  if (!open.isOpen() || !waits(open, isPlanBuilt, menu)) return // the coach has saved or left them
  const plan = isPlanBuilt && isPlanUnsaved(planOf(open))
  const isWhole = isPlanBuilt && menu && !warnings.length
  const about = isWhole ? [] : [marks, ...warnings.map((text) => `\n${text}`), '']
  const isWanted = await askToSave(open, [`התוכניות נבנו תוך ${seconds} שניות!`, '', ...about], kind)
  if (!open.isOpen()) return
  const how = isWanted ? await save(open, plan, menu) : 'kept'
  await sheet!.close()
  jumpTo('training')
  if (how === 'kept') toast(keptWords(plan, menu), 'info', { seconds: 5 })
  if (how === 'saved') toast(savedWords(card, plan, menu), 'ok', { seconds: 5 })
  if (how === 'failed') toast('התוכנית נבנתה אבל לא נשמרה — לחץ "שמור"', 'err', { seconds: 6 })
}

/** Asks whether to save what was built, as the lines describe it. Leaving the card closes the question. */
function askToSave(card: Card, built: readonly string[], kind: 'ok' | 'warn'): Promise<boolean> {
  const offer = ['לשמור ולשלוח למתאמן עכשיו?', '(אפשר גם לערוך קודם בעורכים ולשמור ידנית)']
  return ask([...built, ...offer].join('\n'), {
    yes: 'שמור ושלח',
    no: 'לא עכשיו',
    danger: kind === 'warn',
    unexpected: true,
    until: new Promise<void>((left) => whenLeft(card, left)),
  })
}

/** Fills in the card's request forms, for the coach to see. The number of days is set too: it overrides the text. */
function fillRequests({ card, goal, days, limits: typed }: QuickGen): void {
  const word = goalWord(goal)
  const limits = typed.trim()
  const plan = [
    `תוכנית אימונים ${days} ימים בשבוע למטרת ${word}.`,
    limits && `מגבלות ודגשים: ${limits}.`,
    'התאם עומסים ובחירת תרגילים למגבלות אם צוינו.',
  ]
  const menu = [`תפריט תזונה למטרת ${word}.`, limits && `${LIMITS}: ${limits}.`]
  // Remove files attached for another request: the AI would copy their plan instead of building this one.
  Object.assign(planRequestOf(card), { workouts: days, text: plan.filter(Boolean).join(' '), files: [] })
  Object.assign(menuRequestOf(card), { text: menu.filter(Boolean).join(' '), files: [] })
  // Or a word of the limits, or an earlier choice on the card, could name another goal.
  setOpen(menuOf(card), { goal: { chosen: menuGoalOf(goal), cardGoal: formOf(card).typed.goal ?? '' } })
}

/** Shows how the builds ended: in the window, or as a notice if the coach has closed it. */
function tell(quick: QuickGen, text: string, kind: 'ok' | 'warn' | 'err'): void {
  showMessageIn(quick, text, kind)
  // Once the card is closed, the builders show notices of their own.
  if (quick.card.isOpen() && !quick.sheet!.isOpen)
    toast(text, kind === 'warn' ? 'info' : kind, { seconds: 6 })
}

/** Whether there is something to save: a plan, or a menu that couldn't save itself or was built by a deputy. */
const waits = (card: Card, plan: boolean, menu: MenuEnded): boolean =>
  (plan && isPlanUnsaved(planOf(card))) || (menu === 'waits' && isMenuUnsaved(menuOf(card)))

const FIELDS = 'textarea:focus, input:not([type=checkbox], [type=radio]):focus'

/**
 * Waits until the coach has closed other dialogs and sent or left a text that they have begun. The window of this feature
 * may stay open.
 */
async function untilFree(sheet: Dialog, card: Card): Promise<void> {
  const isBusy = () =>
    document.querySelectorAll('dialog[open]').length > Number(sheet.isOpen) ||
    (!sheet.isOpen && !!document.querySelector<HTMLInputElement>(FIELDS)?.value)
  while (card.isOpen() && isBusy()) await new Promise((done) => setTimeout(done, 500))
}

/** Returns null if another plan was stored in the meantime and not replaced: the coach knows. */
async function save(card: Card, plan: boolean, menu: MenuEnded): Promise<'saved' | 'failed' | null> {
  const isPlanSaved = !plan || (await saveTraining(planOf(card), true))
  // A silent save sends no proposal, so a deputy's save isn't silent.
  const isMenuSaved = menu !== 'waits' || (await saveNutrition(menuOf(card), !card.isDeputy))
  if (isPlanSaved === null) return null
  return isPlanSaved && isMenuSaved ? 'saved' : 'failed'
}

/** The card was closed during the build. A menu saves itself without it, but a plan doesn't. */
const lostWords = ({ trainee }: Card): string =>
  `${nameOf(trainee)}: התפריט נבנה ונשמר, אבל תוכנית האימונים לא נשמרה כי יצאת מהכרטיס. בנה אותה שוב.`

/** A menu that has saved itself is with the trainee already. */
function keptWords(plan: boolean, menu: MenuEnded): string {
  const both = plan && menu === 'waits'
  const where = both ? 'התוכניות בעורכים' : plan ? 'תוכנית האימונים בעורך' : 'התפריט בעורך'
  return `${menu && menu !== 'waits' ? 'התפריט כבר אצל המתאמן. ' : ''}${where} — ערוך ושמור ידנית`
}

function savedWords({ isDeputy }: Card, plan: boolean, menu: MenuEnded): string {
  if (!plan) return isDeputy ? '⚡ התפריט נשלח לאישור המאמן הבכיר' : '⚡ התפריט נשמר ונשלח למתאמן'
  const what = menu ? 'תוכנית מלאה' : 'תוכנית האימונים'
  const where = isDeputy ? 'נשלחה לאישור המאמן הבכיר' : 'נשמרה ונשלחה למתאמן'
  return `⚡ ${what} ${where}`
}
