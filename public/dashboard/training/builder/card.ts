/** The AI builds his training plan here, and his menu in the editor; both are paid from his own credits. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { MENU_COST, PLAN_COST } from '../../../../domain/credits.ts'
import { FL_PACK, flTermsVersion } from '../../../../domain/self-serve.ts'
import { baseLibrary } from '../../../../domain/training/exercise-library.ts'
import {
  FOCUS_HE,
  planPickerLine,
  recommendedWorkouts,
  WORKOUTS_A_WEEK,
} from '../../../../domain/training/plan-request.ts'
import { sb } from '../../../backend.ts'
import { inAppShell } from '../../../device/app-shell.ts'
import { lineIsBack } from '../../../device/line.ts'
import { remember } from '../../../device/memory.ts'
import { sendOnce } from '../../../rows/once.ts'
import { isBuilding, runBuild, runsBuilds } from '../../../shared/ai/builds.ts'
import {
  closeCharge,
  idsOf,
  payWithWords,
  refundOpenCharges,
  setBalance,
  wallet,
} from '../../../shared/credits/wallet.ts'
import { readExerciseFile } from '../../../shared/libraries/files.ts'
import { planBuild } from '../../../shared/plan-builder/build.ts'
import { storedPlan } from '../../../shared/plans/stored.ts'
import { askNumber } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { selectField, textArea } from '../../../ui/field.ts'
import { status } from '../../../ui/loading.ts'
import { number } from '../../../ui/numbers.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { goTrainingPlan } from '../../go.ts'
import { plan } from '../../read.ts'
import { app, changeOwnTrainee } from '../../state.ts'
import { openRecommended } from './recommended.ts'

const GOALS = { cut: '🔥 חיטוב', mass: '💪 מסה', recomp: '⚖️ ריקומפוזיציה' } as const
const GOAL_HE: Readonly<Record<string, string>> = { cut: 'חיטוב', mass: 'מסה', recomp: 'ריקומפוזיציה' }
type Goal = keyof typeof GOALS

const isGoal = (goal: string | null | undefined): goal is Goal => !!goal && Object.hasOwn(GOALS, goal)
const profileGoal = (): string => app.clientData?.goal ?? ''

type Status = Parameters<typeof status>

/** As long as the page is open. */
const bench = {
  focus: '',
  workouts: recommendedWorkouts(app.clientData?.gender),
  /** Of the next menu; his profile stays as it is. */
  goal: isGoal(profileGoal()) ? (profileGoal() as Goal) : null,
  request: '',
  status: [''] as unknown as Status,
  /** What `status` tells of is a plan that he can look at. */
  hasPlan: false,
}

const tell = (...told: Status): void => {
  bench.status = told
  bench.hasPlan = false
  changed()
}

payWithWords({
  notCharged: (why) => tell(`לא ניתן לחייב: ${why}`, 'err'),
  lacking: (_label, balance) => tell(`אין מספיק טוקנים · יתרה ${balance}`, 'err'),
})
setBalance(app.clientData?.tokens_balance ?? 0)
void refundOpenCharges()
addEventListener('beforeunload', (event) => runsBuilds() && event.preventDefault())

const balance = (): number => wallet.balance ?? 0

export function builderCard(): TemplateResult {
  const { gender, waiver_version, email } = app.clientData!
  const recommended = recommendedWorkouts(gender)
  const builds = isBuilding(planBuild(email))
  const type = (change: Partial<typeof bench>) => {
    Object.assign(bench, change)
    changed()
  }
  return html`
    <div class="stack">
      <header class="row"><h2 class="grow">⚡ בנה לעצמך</h2><b class="tone good">🎟️ ${number(balance())} טוקנים</b></header>
      ${waiver_version ? nothing : terms()}
      <div class="grid" style="--min: 170px">
        ${selectField({
          label: 'דגש',
          value: bench.focus,
          choices: [
            ['', 'ללא דגש'],
            ...Object.entries(FOCUS_HE).map(([key, name]) => [key, `דגש ${name}`] as const),
          ],
          change: (focus) => type({ focus }),
        })}
        ${selectField({
          label: 'אימונים בשבוע',
          value: bench.workouts,
          choices: WORKOUTS_A_WEEK.map(
            (count) =>
              [count as number, `${count} אימונים${count === recommended ? ' — מומלץ' : ''}`] as const,
          ),
          change: (workouts) => type({ workouts }),
        })}
      </div>
      ${choice<Goal>({
        label: '🎯 מטרה לתפריט',
        chosen: bench.goal,
        choices: Object.entries(GOALS) as [Goal, string][],
        choose: (goal) => type({ goal }),
      })}
      ${goalHint()}
      ${textArea({
        label: 'משהו נוסף?',
        placeholder: 'משהו נוסף? פציעות, ציוד, העדפות מזון...',
        rows: 2,
        maxLength: 2000,
        value: bench.request,
        input: (request) => type({ request }),
      })}
      <div class="buttons">
        <button class="button" @click=${press(flBuildNutrition)}>🥗 בנה תפריט</button>
        <button class="button main" ?disabled=${builds} @click=${press(flBuildPlan)}>${builds ? '⏳ בונה...' : '🏋️ בנה תוכנית אימונים'}</button>
      </div>
      <small class="quiet">${PLAN_COST} טוקנים לתוכנית · ${MENU_COST} לתפריט</small>
      ${status(...bench.status)}
      ${bench.hasPlan ? html`<button class="button" @click=${goTrainingPlan}>לתוכנית ←</button>` : nothing}
      <a class="button tall" href="/coach/?self=1" @click=${(event: Event) => staysForBuild() && event.preventDefault()}><span>✏️ פתח את העורך — בנה ותקן בעצמך<br><small class="quiet">ידני · בלי טוקנים · גם עריכה של מה שהסוכן בנה</small></span></a>
      <div class="buttons">
        <button class="button bare" @click=${openRecommended}>⭐ מאמנים מומלצים</button>
        ${inAppShell() ? nothing : html`<button class="button bare" @click=${press(flAskTokens)}>🎟️ בקש טוקנים</button>`}
      </div>
    </div>`
}

function goalHint(): TemplateResult {
  const { goal } = bench
  const inProfile = profileGoal()
  if (!goal) return html`<small class="quiet">בחר מטרה לתפריט</small>`
  if (goal === inProfile) return html`<small class="tone good">✓ לפי הפרופיל שלך</small>`
  return isGoal(inProfile)
    ? html`<small class="tone warn">⚠️ בפרופיל: ${GOAL_HE[inProfile]} · התפריט הזה ייבנה ל${GOAL_HE[goal]}</small>`
    : html`<small class="quiet">התפריט ייבנה ל${GOAL_HE[goal]}</small>`
}

/** Whoever was let in before there were terms to sign signs them here. */
const terms = (): TemplateResult => html`
  <div class="row wrap">
    <p class="grow">📄 נשאר לאשר את <a href=${`/freelancer-terms/?plan=${app.clientData?.freelancer_plan ?? ''}`} target="_blank">תקנון המסלול העצמאי</a></p>
    <button class="button small" @click=${press(signWaiver)}>קראתי ואני מאשר</button>
  </div>`

async function signWaiver(): Promise<void> {
  const version = flTermsVersion(app.clientData?.freelancer_plan)
  const { error } = await sb.rpc('sign_waiver', { p_version: version })
  if (error) return tell(`האישור לא נשמר: ${error.message}`, 'err')
  changeOwnTrainee({ waiver_version: version })
  tell('התקנון אושר ✓', 'ok')
}

/** What the AI is told of him besides what he picked. */
function pickerLine(): string {
  const { gender, age, height, current_weight, activity_level } = app.clientData!
  const facts = [
    gender && `מגדר: ${gender}`,
    age && `גיל ${age}`,
    height && `גובה ${height} ס"מ`,
    current_weight && `משקל ${current_weight} ק"ג`,
    activity_level && `רמת פעילות: ${activity_level}`,
  ].filter(Boolean)
  return [planPickerLine(bench.workouts, bench.focus), facts.join(' · ')].filter(Boolean).join('\n')
}

async function flBuildPlan(): Promise<void> {
  const { email, goal } = app.clientData!
  const question = {
    request: bench.request.trim(),
    pickerLine: pickerLine(),
    template: '',
    isPL: goal === 'powerlifting',
    files: [],
  }
  const document = storedPlan('training_plans', { email, isOwn: true })
  const built = await runBuild(planBuild(email), async (_say, charge) => {
    tell('בונה תוכנית... זה לוקח כחצי דקה', 'busy')
    const [{ buildPlan }, file] = await Promise.all([
      import('../../../shared/plan-builder/answer.ts').catch(() => {
        throw new Error('קובץ בניית התוכנית לא נטען — רענן את הדף')
      }),
      readExerciseFile(),
      document.read(),
    ])
    const { days } = await buildPlan(question, baseLibrary(file.data ?? [], []))
    const save = () => document.save({ plan: days, charges: idsOf([charge]) })
    let saved = await save()
    // Nobody would press for it again: it waits for the line, and the same once more finds what was stored already.
    while (saved.how === 'failed' && saved.error?.status === 0) {
      tell('התוכנית מוכנה, ואין חיבור — היא תישמר כשהחיבור יחזור. השאר את האפליקציה פתוחה', 'warn')
      await lineIsBack()
      saved = await save()
    }
    if (saved.how === 'failed') throw new Error(saved.error?.message ?? 'התוכנית לא נשמרה')
    if (saved.how !== 'saved' && charge) void closeCharge(charge) // he has seen it, and keeps his own
    return saved.how === 'saved' ? days : null
  })
  if (!built) return
  if (built.error !== null) {
    if (built.credits === 'stored') return tell(built.why, 'warn')
    const credits = built.credits === 'back' ? 'הטוקנים הוחזרו' : 'הטוקנים ירדו'
    return tell(`הבנייה נכשלה: ${built.why} · ${credits}, נסה שוב`, 'err')
  }
  const days = built.result
  if (!days) return tell('נשארה התוכנית השמורה', 'warn')
  plan.change(app, () => days)
  tell(`${days.length} ימי אימון נבנו ✓`, 'ok')
  bench.hasPlan = true
}

/** Another page would end what is built and paid for here. */
function staysForBuild(): boolean {
  if (runsBuilds()) toast('התוכנית עוד נבנית — אפשר לעבור לעורך כשתהיה מוכנה', 'info')
  return runsBuilds()
}

/** The editor builds it, and lands it there to be looked at. What is left on the device lets it begin at once. */
async function flBuildNutrition(): Promise<void> {
  const { goal } = bench
  if (!goal) return tell('בחר מטרה לתפריט', 'err')
  if (staysForBuild()) return
  if (balance() < MENU_COST) return tell(`אין מספיק טוקנים · יתרה ${balance()}`, 'err')
  const req = bench.request.trim()
  remember('zv_self_build', '1')
  location.assign(
    `/coach/?${new URLSearchParams({ self: '1', build: 'nutrition', goal, ...(req && { req }) })}`,
  )
}

const once = sendOnce()

async function flAskTokens(): Promise<void> {
  const question = `כמה חבילות טוקנים? (חבילה = ${FL_PACK.tokens} טוקנים ב-${FL_PACK.price} ש"ח)`
  const packs = await askNumber(question, { value: 1, whole: true, step: 1, min: 1, max: FL_PACK.most })
  if (packs === null) return
  const asked = { p_packs: packs }
  const { data, error } = await once(asked, (p_entry) =>
    sb.rpc('request_client_tokens', { ...asked, p_entry }),
  )
  if (error) return tell(`הבקשה לא נשלחה: ${error.message}`, 'err')
  const { tokens, price } = data as { tokens: number; price: number }
  tell(`הבקשה נשלחה — ${tokens} טוקנים, ${price} ש"ח. שלח/י את התשלום בביט ונאשר.`, 'ok')
}
