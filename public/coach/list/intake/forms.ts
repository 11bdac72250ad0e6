/** Loads the intake questionnaires for the lobby. */
import { sb } from '../../../backend.ts'
import { reading, together } from '../../../rows/reading.ts'
import { settings } from '../../../settings.ts'
import { panel, team } from '../../state.ts'

/** `showsAll`: whether finished questionnaires are listed too. */
export const intake = { showsAll: false }

export const isOwner = (): boolean => panel.coachEmail === settings.adminEmail
const isStaff = () => panel.coachRole === 'admin' || isOwner()

/** The columns for the list. Answers may be long and are written by strangers, so they load only when opened. */
const FOR_THE_LIST =
  'id,full_name,phone,plan_label,payment_ref,payment_proof_url,pdf_url,payment_status,work_started_at,created_at'

/**
 * Newest first, without a limit: the person who sent the oldest one may have paid, too. `any` holds one questionnaire in
 * any state, if there is one.
 */
export const intakeForms = reading(({ showsAll }: typeof intake) => {
  const all = sb.from('intake_forms').select(FOR_THE_LIST).order('created_at', 'desc').order('id', 'desc')
  const any = sb.from('intake_forms').select('id').limit(1)
  const visible = isStaff() ? all : all.in('email', panel.myAssignedClients)
  const listed = showsAll
    ? visible
    : visible
        .neq('payment_status', 'refunded')
        .any(['work_started_at', 'is', null], ['payment_status', 'eq', 'pending'])
  return together({ listed, any: isStaff() ? any : any.in('email', panel.myAssignedClients) })
})

/** Staff see all questionnaires, deputies see those of trainees shown to them, and nobody else sees any. */
export async function loadIntakeForms(): Promise<void> {
  if (isStaff() || (await team.answer(panel)).data?.trainees.length) await intakeForms.load(intake)
}
