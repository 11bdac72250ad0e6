/** Lets the AI build a self-serve trainee's plan, and stores it at once. */
import type { Answer } from '../../../../backend/client/client.ts'
import { PLAN_COST } from '../../../../domain/credits.ts'
import { counted } from '../../../../domain/numbers.ts'
import { baseLibrary } from '../../../../domain/training/exercise-library.ts'
import type { Day } from '../../../../domain/training/plan.ts'
import { isPowerlifting } from '../../../../domain/training/plan-request.ts'
import { backOnline } from '../../../device/connection.ts'
import { mapAnswer } from '../../../rows/reading.ts'
import { type Charge, closeCharge, idsOf } from '../../../shared/credits/wallet.ts'
import { readExerciseFile } from '../../../shared/libraries/files.ts'
import { missingIn, orderPlan, planBuild } from '../../../shared/plan-builder/build.ts'
import { type Saved, type StoredPlan, storedPlan } from '../../../shared/plans/stored.ts'
import { ask } from '../../../ui/ask.ts'
import { plan } from '../../read.ts'
import { app } from '../../state.ts'
import { type BuilderState, tell } from './state.ts'

export async function buildPlan(state: BuilderState): Promise<void> {
  const question = `יש לך כבר תוכנית אימונים. להחליף אותה בחדשה?\nהבנייה עולה ${PLAN_COST} טוקנים.`
  // The editor or another device may have stored a plan since the home screen loaded.
  const known = await plan.load(app)
  if (!known) return tell(state, 'לא הצלחנו לבדוק אם כבר יש לך תוכנית. לא חויבת, נסה שוב.', 'err')
  if (known.length && !(await ask(question, { yes: 'החלף', danger: true }))) return
  const { email, goal } = app.clientData!
  const document = storedPlan('training_plans', {
    get email() {
      return app.currentEmail
    },
    isOwn: true,
  })
  const before = document.read()
  state.request.message = null
  const built = await orderPlan({
    request: state.request,
    build: planBuild(email),
    trainee: app.clientData!,
    hasPlan: false, // the trainee has just agreed to replace it
    template: '',
    isForPowerlifting: goal === 'powerlifting' && isPowerlifting(goal, state.request.text),
    working: 'בונה תוכנית... זה לוקח כחצי דקה',
    library: async () => mapAnswer(await readExerciseFile(), (records) => baseLibrary(records, [])),
    async deliver(days, charge, isCut) {
      // There is no archive from which the whole plan could be restored.
      if (isCut && known.length) throw new Error('התשובה של ה-AI נקטעה, והתוכנית הקודמת נשארה')
      return store(state, document, await before, days, charge)
    },
  })
  if (!built) return
  if (built.error !== null) {
    if (built.credits === 'stored') return tell(state, built.why, 'warn')
    if (!built.credits) return tell(state, built.why, 'err')
    const credits = built.credits === 'back' ? 'הטוקנים הוחזרו' : 'הטוקנים ירדו'
    return tell(state, `הבנייה נכשלה: ${built.why} · ${credits}${built.isFinal ? '' : ', נסה שוב'}`, 'err')
  }
  const { plan: answered, delivered: isStored } = built.result
  if (!isStored) return tell(state, 'נשארה התוכנית השמורה', 'warn')
  plan.change(app, () => answered.days)
  const days = counted(answered.days.length, 'יום אימון אחד נבנה', 'ימי אימון נבנו')
  const missing = missingIn(answered)
  if (missing.length) tell(state, [answered.understood, `⚠ ${days}`, ...missing].join('\n'), 'warn')
  else tell(state, `${answered.understood}\n${days} ✓`, 'ok')
}

/** Returns false if the trainee keeps another plan, which was stored since `before` was read. */
async function store(
  state: BuilderState,
  document: StoredPlan<'training_plans'>,
  before: Answer<unknown>,
  days: Day[],
  charge?: Charge,
): Promise<boolean> {
  let read = before
  const save = async (): Promise<Saved<'training_plans'>> => {
    // Without the stored version, the save would take the trainee's own plan for somebody else's.
    if (read.error) read = await document.read()
    if (read.error) return { how: 'failed', error: read.error }
    return document.save({ plan: days, charges: idsOf([charge]) })
  }
  let saved = await save()
  // There is no button to save it again, so it retries when the connection is back. If the first save was stored
  // without an answer, the retry finds that out.
  while (saved.how === 'failed' && saved.error?.status === 0) {
    tell(state, 'התוכנית מוכנה, ואין חיבור — היא תישמר כשהחיבור יחזור. השאר את האפליקציה פתוחה', 'warn')
    await backOnline()
    saved = await save()
  }
  if (saved.how === 'failed') throw new Error(saved.error?.message ?? 'התוכנית לא נשמרה')
  if (saved.how !== 'saved' && charge) void closeCharge(charge)
  return saved.how === 'saved'
}
