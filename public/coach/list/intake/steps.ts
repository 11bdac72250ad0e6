/** The steps of an intake questionnaire: the coach verifies the payment, starts the work, or gives a refund. */
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { ask, askText } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { loadIntakeForms } from './forms.ts'
import type { Questionnaire } from './questionnaire.ts'

/** Takes a step only if the questionnaire is still in the state before it: another coach may have been faster. */
export async function intakeSet(id: number, action: 'verify' | 'start' | 'refund'): Promise<void> {
  if (!requireEdit()) return
  const step = await steps[action]()
  if (!step) return
  const answer = await step.change.eq('id', id).returning('id')
  if (succeeded(answer, 'הוא כבר טופל, או שאין לך הרשאה', 'השאלון לא עודכן')) toast(step.done)
  await loadIntakeForms()
}

/** Deletes a questionnaire with its files. Only the platform's owner may. Returns whether it is gone. */
export async function deleteIntake({
  id,
  full_name,
}: Pick<Questionnaire, 'id' | 'full_name'>): Promise<boolean> {
  const question = `למחוק את השאלון של ${full_name}?\n\nהתשובות, אישור התשלום והקבצים יימחקו, ואי אפשר לשחזר אותם.`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return false
  const isGone = succeeded(await forms().delete().eq('id', id).returning('id'), 'השאלון כבר נמחק')
  if (isGone) toast('השאלון נמחק')
  await loadIntakeForms()
  return isGone
}

const now = () => new Date().toISOString()
const forms = () => sb.from('intake_forms')

const steps = {
  verify: async () => ({
    change: forms()
      .update({ payment_status: 'verified', verified_at: now() })
      .eq('payment_status', 'pending'),
    done: 'התשלום אומת ✓',
  }),

  async start() {
    const warning = 'מרגע זה הלקוח כבר לא זכאי להחזר כספי, בהתאם למדיניות שהוצגה לו.'
    if (!(await ask(`לסמן שהתחלת לעבוד על התוכנית?\n\n${warning}`))) return null
    return {
      change: forms()
        .update({ work_started_at: now() })
        .eq('payment_status', 'verified')
        .isNull('work_started_at'),
      done: 'סומן כבעבודה — חלון ההחזר נסגר',
    }
  },

  async refund() {
    const reason = await askText('סיבת ההחזר (אופציונלי):')
    if (reason === null) return null
    return {
      change: forms()
        .update({ payment_status: 'refunded', refunded_at: now(), refund_note: reason.trim() || null })
        .neq('payment_status', 'refunded')
        .isNull('work_started_at'),
      done: 'סומן כהוחזר',
    }
  },
}
