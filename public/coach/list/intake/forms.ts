/** The questionnaires that stand in the lobby. */
import type { Failure } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { settings } from '../../../settings.ts'
import { changed } from '../../../ui/draw.ts'
import { panel } from '../../state.ts'
import type { Questionnaire } from './questionnaire.ts'

export const intake = {
  forms: [] as Questionnaire[],
  error: null as Failure | null,
  /** With those that are done, or only what is left to do. */
  showsAll: false,
}

let asked = 0

export async function loadIntakeForms(): Promise<void> {
  const isStaff = panel.coachRole === 'admin' || panel.coachEmail === settings.adminEmail
  // A deputy reads those of the trainees whom he was shown; nobody else reads any.
  if (!isStaff && !panel.myAssignedClients.length) return
  const turn = ++asked
  const all = sb.from('intake_forms').select().order('created_at', 'desc').limit(30)
  const newest = isStaff ? all : all.in('email', panel.myAssignedClients)
  const { data, error } = await (intake.showsAll
    ? newest
    : newest
        .neq('payment_status', 'refunded')
        .any(['work_started_at', 'is', null], ['payment_status', 'eq', 'pending']))
  if (turn !== asked) return
  intake.error = error
  intake.forms = data ?? intake.forms
  changed()
}
