/**
 * Manages the accounts of a studio's coaches: the studio's owner creates one with a password, sets a new password, and
 * removes a coach from the studio. The database decides whose password the owner may set.
 */
import type { Client } from '../../backend/client/client.ts'
import { storedAddress } from '../../domain/address.ts'
import { isTooShort } from '../../domain/password.ts'
import { dataOf, FunctionError, type ServerFunction, text } from '../function.ts'
import { refuseEndingDevice } from '../jobs/ending-device.ts'
import { read } from '../jobs/read.ts'

interface Work {
  sb: Client
  /** The studio's owner. */
  caller: string
  email: string
  password: string
}

const IS_SHARED =
  'החשבון של המאמן הזה פותח גם דברים שלא קשורים לסטודיו. הוא נכנס בקישור למייל, ואם הוא לא קורא מיילים, מנהל המערכת קובע לו סיסמה'

export default {
  admits: 'signed-in',
  async answer({ caller, isEnding, bodyOrEmpty: body, sb, settings }) {
    refuseEndingDevice(isEnding)
    const coach = await read(sb.from('coaches').select('role').eq('email', caller).maybeOne())
    if (coach?.role !== 'studio_owner' && caller !== settings.adminEmail)
      throw new FunctionError(403, 'forbidden — studio owners only')
    const password = typeof body.password === 'string' ? body.password : ''
    const work = { sb, caller, email: storedAddress(text(body.email)), password }
    switch (body.action) {
      case 'create':
        return create(work, text(body.name))
      case 'set_password':
        return setPassword(work)
      case 'remove':
        return remove(work)
      default:
        throw new FunctionError(400, 'unknown action')
    }
  },
} satisfies ServerFunction

/** Without a password nobody has used the account yet, so if the last step fails, the same request completes it. */
async function create({ sb, caller, email, password }: Work, name: string) {
  if (!email.includes('@')) throw new FunctionError(400, 'מייל לא תקין')
  mustBeLong(password)
  if (email === caller) throw new FunctionError(400, 'אתה כבר בעל הסטודיו')
  const isNew = await dataOf(sb.rpc('add_studio_coach', { p_studio: caller, p_email: email, p_name: name }))
  if (!isNew)
    throw new FunctionError(400, 'המייל הזה כבר רשום במערכת. אפשר להוסיף את המאמן עם כתובת מייל אחרת שלו.')
  await dataOf(sb.auth.admin.setPassword(email, password, caller))
  return { ok: true }
}

/** Refused if the coach belongs to anybody else too, because the account then opens more than this studio. */
async function setPassword({ sb, caller, email, password }: Work) {
  mustBeLong(password)
  await mustWorkHere({ sb, caller, email })
  const right = await dataOf(sb.rpc('account_right', { p_caller: caller, p_email: email }))
  if (!['all', 'password'].includes(String(right))) throw new FunctionError(403, IS_SHARED)
  if (!(await dataOf(sb.auth.admin.find(email)))) throw new FunctionError(404, 'המאמן לא נמצא')
  await dataOf(sb.auth.admin.setPassword(email, password, caller))
  return { ok: true }
}

/** Keeps the coach's account and panel, because they may coach elsewhere. */
async function remove({ sb, caller, email }: Work) {
  await mustWorkHere({ sb, caller, email })
  await dataOf(sb.from('studio_coaches').delete().eq('studio_owner_email', caller).eq('coach_email', email))
  return { ok: true }
}

function mustBeLong(password: string): void {
  if (isTooShort(password)) throw new FunctionError(400, 'סיסמה חייבת 6 תווים לפחות')
}

async function mustWorkHere({ sb, caller, email }: Omit<Work, 'password'>): Promise<void> {
  const query = sb
    .from('studio_coaches')
    .select('id')
    .eq('studio_owner_email', caller)
    .eq('coach_email', email)
  if (!(await dataOf(query.maybeOne()))) throw new FunctionError(403, 'forbidden')
}
