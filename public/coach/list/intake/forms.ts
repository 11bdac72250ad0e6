/** The questionnaires that stand in the lobby. */
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { settings } from '../../../settings.ts'
import { panel, team } from '../../state.ts'

/** `showsAll`: with those that are done, or only what is left to do. */
export const intake = { showsAll: false }

const isStaff = () => panel.coachRole === 'admin' || panel.coachEmail === settings.adminEmail

/** The answers are strangers' and may be long, so they are read with the one questionnaire that somebody opens. */
const FOR_THE_LIST =
  'id,full_name,phone,plan_label,payment_ref,payment_proof_url,pdf_url,payment_status,work_started_at,created_at'

export const intakeForms = reading(({ showsAll }: typeof intake) => {
  const all = sb.from('intake_forms').select(FOR_THE_LIST).order('created_at', 'desc').limit(30)
  const newest = isStaff() ? all : all.in('email', panel.myAssignedClients)
  return showsAll
    ? newest
    : newest
        .neq('payment_status', 'refunded')
        .any(['work_started_at', 'is', null], ['payment_status', 'eq', 'pending'])
})

/** A deputy reads those of the trainees whom he was shown; nobody else reads any. */
export async function loadIntakeForms(): Promise<void> {
  if (isStaff() || (await team.answer(panel)).data?.trainees.length) await intakeForms.load(intake)
}
