/** Loads the intake questionnaires for the lobby. */
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { settings } from '../../../settings.ts'
import { panel, team } from '../../state.ts'

/** `showsAll`: whether finished questionnaires are listed too. */
export const intake = { showsAll: false }

const isStaff = () => panel.coachRole === 'admin' || panel.coachEmail === settings.adminEmail

/** The columns for the list. Answers may be long and are written by strangers, so they load only when opened. */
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

/** Staff see all questionnaires, deputies see those of trainees shown to them, and nobody else sees any. */
export async function loadIntakeForms(): Promise<void> {
  if (isStaff() || (await team.answer(panel)).data?.trainees.length) await intakeForms.load(intake)
}
