/** The studio's coaches: creates and removes their accounts, and counts the hours that each teaches this month. */
import { emptySaved } from '../../../../domain/draft.ts'
import { isTooShort } from '../../../../domain/password.ts'
import { hoursTaught, monthSpan } from '../../../../domain/studio/teaching.ts'
import { sb } from '../../../backend.ts'
import { mapAnswer, reading, together } from '../../../rows/reading.ts'
import { studioCoachCall } from '../../../session/session.ts'
import { ask, askText } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { studio, studioCoaches } from '../studio.ts'

/** The coaches' names, and the hours of their classes this month, including future ones. */
export const work = reading(async (of: typeof studio) => {
  const emails = studioCoaches.of(of)?.map(({ coach_email }) => coach_email) ?? []
  const { from, to } = monthSpan()
  const read = await together({
    rows: sb.from('coaches').select('email,name').in('email', emails),
    classes: sb
      .from('studio_slots')
      .select('coach_email,slot_start,slot_end')
      .eq('owner_email', panel.coachEmail)
      .gte('slot_start', from)
      .lt('slot_start', to)
      .neq('status', 'cancelled')
      .in('coach_email', emails),
  })
  return mapAnswer(read, ({ rows, classes }) => ({
    names: new Map(rows.map(({ email, name }) => [email, name])),
    hours: hoursTaught(classes),
  }))
})

export async function loadCoachesTab(): Promise<void> {
  await studioCoaches.load(studio)
  if (studioCoaches.of(studio)?.length) await work.load(studio)
}

const blank = () => ({ name: '', email: '', password: '' })
export const adding = blank()

const TOO_SHORT = 'סיסמה חייבת 6 תווים לפחות'

/** New coaches whose creation got no answer. Their account may exist, so the next try sets its password instead. */
const unanswered = new Set<string>()

export async function createStudioCoach(): Promise<void> {
  if (!requireEdit()) return
  const sent = { ...adding }
  const { password } = sent
  const name = sent.name.trim()
  const email = sent.email.trim().toLowerCase()
  if (!name) return toast('הזן שם מאמן', 'err')
  if (!email.includes('@')) return toast('מייל לא תקין', 'err')
  if (isTooShort(password)) return toast(TOO_SHORT, 'err')
  let { error, reason } = await studioCoachCall({ action: 'create', name, email, password })
  if (reason === 'network') unanswered.add(email)
  else if (error && unanswered.has(email))
    error = (await studioCoachCall({ action: 'set_password', email, password })).error
  if (error) return tellWhy(error)
  unanswered.delete(email)
  emptySaved(adding, sent, blank())
  await loadCoachesTab()
  toast('המאמן נוצר ✓ — מסור לו את המייל והסיסמה', 'ok', { seconds: 5 })
}

/** Passwords that were typed but not stored, by the coach's email. The dialog offers them again on the next try. */
const typedFor = new Map<string, string>()

export async function setStudioCoachPassword(email: string): Promise<void> {
  if (!requireEdit()) return
  const password = await askText(`סיסמה חדשה ל-${email} (6+ תווים):`, {
    type: 'password',
    autocomplete: 'new-password',
    yes: 'שמור',
    value: typedFor.get(email),
  })
  typedFor.delete(email)
  if (!password) return
  typedFor.set(email, password)
  if (isTooShort(password)) return toast(TOO_SHORT, 'err')
  const { error } = await studioCoachCall({ action: 'set_password', email, password })
  if (error) return tellWhy(error)
  typedFor.delete(email)
  toast('הסיסמה עודכנה ✓')
}

export async function removeStudioCoach(email: string): Promise<void> {
  if (!requireEdit()) return
  const question = `להסיר את ${email} מהסטודיו?\nאי אפשר יהיה להוסיף אותו שוב. השיעורים שלו נשארים על שמו.`
  if (!(await ask(question, { yes: 'הסר', no: 'השאר', danger: true }))) return
  const { error } = await studioCoachCall({ action: 'remove', email })
  if (error) tellWhy(error)
  await loadCoachesTab()
  if (!error) toast('המאמן הוסר')
}

const tellWhy = (error: string): void => toast(error, 'err', { seconds: 4 })
