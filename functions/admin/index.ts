/**
 * Manages sign-in accounts, which pages can't change by themselves: sets a password, changes a sign-in address, deletes
 * an account. The database decides who may manage which account.
 */
import type { Client } from '../../backend/client/client.ts'
import { storedAddress } from '../../domain/address.ts'
import { isTooShort } from '../../domain/password.ts'
import { dataOf, FunctionError, type ServerFunction, text } from '../function.ts'
import { refuseEndingDevice } from '../jobs/ending-device.ts'

interface Work {
  sb: Client
  caller: string
  /** Who lent the key with which the caller signed in. Null: it is their own. */
  lender: string | null
  adminEmail: string
  /** The coach who gets the public site's leads, whether or not the address has an account yet. */
  brandCoach: string
}

const NOT_YET = 'אפשר לשנות כתובת רק אחרי אישור החשבון'
const IS_COACHS =
  'החשבון הזה פותח גם עבודה של מאמן. רק בעל הכתובת, שנכנס בקישור למייל, או מנהל המערכת יכולים לעשות את זה'
/** Why a coach may not do something with an account, by what the database says that they may do (`account_right`). */
const REFUSED: Record<string, string> = {
  none: 'המתאמן אינו שייך אליך',
  asked: 'המתאמן עוד לא אישר שתהיה המאמן שלו. הוא מאשר באפליקציה שלו, או שמנהל המערכת מאשר במקומו',
  password: 'בחשבון יש גם מה ששמור אצל סטודיו או מאמן אחר. רק המתאמן עצמו או מנהל המערכת יכולים לעשות את זה',
  closed: IS_COACHS,
  first: IS_COACHS,
}
const BORROWED = 'נכנסת בסיסמה שמישהו אחר קבע לך. כדי לעשות את זה, היכנס בקישור למייל או פנה לתמיכה'

export default {
  admits: 'signed-in',
  async answer({ caller, lender, isEnding, body, sb, settings }) {
    refuseEndingDevice(isEnding)
    const { adminEmail, brandCoach } = settings
    const work = { sb, caller, lender, adminEmail, brandCoach }
    switch (body.action) {
      case 'set_password':
        return setPassword(work, address(body.email), body.password)
      case 'rename_email':
        return renameEmail(work, address(body.old_email), address(body.new_email), body)
      case 'delete_account':
        return deleteAccount(work, address(body.email))
      default:
        throw new FunctionError(400, 'unknown action')
    }
  },
} satisfies ServerFunction

const address = (value: unknown) => storedAddress(text(value))

async function setPassword({ sb, caller, lender }: Work, email: string, password: unknown) {
  await mustManage(sb, caller)
  if (!email || typeof password !== 'string' || isTooShort(password)) {
    throw new FunctionError(400, 'bad input')
  }
  if (email === caller && lender) throw new FunctionError(403, BORROWED)
  const right = await rightTo(sb, caller, email)
  const account = await dataOf(sb.auth.admin.find(email))
  // A deputy who has signed in keeps their own password. Until then the account is this coach's work: nobody else may
  // create one for their deputy. So after a lost answer, the coach can set the password again.
  const may = ['all', 'password'].includes(right) || (right === 'first' && !account?.is_used)
  if (!may) throw new FunctionError(403, REFUSED[right]!)
  const { setPassword, create } = sb.auth.admin
  await dataOf((account ? setPassword : create)(email, password, caller))
  return { ok: true }
}

/** Changes a sign-in address. For a coach, also stores the name and phone that are sent with it, or nothing at all. */
async function renameEmail(work: Work, oldEmail: string, newEmail: string, body: Record<string, unknown>) {
  const { sb, caller, adminEmail, brandCoach } = work
  if (!oldEmail || !newEmail) throw new FunctionError(400, 'bad input')
  const isOfCoach = await isCoach(sb, oldEmail)
  const isKnown =
    isOfCoach || (await isTrainee(sb, oldEmail)) || !!(await dataOf(sb.auth.admin.find(oldEmail)))
  // After a lost answer, a coach's next press still names the old address, and may bring another name.
  const isMoved = !isKnown && (await isCoach(sb, newEmail))
  const email = isMoved ? newEmail : oldEmail
  const isOwnAddress = email === caller
  if (!isOwnAddress) await mustManage(sb, caller)
  if (oldEmail === newEmail) return { ok: true }

  // Otherwise somebody not yet let in could claim an address before its owner does, or learn whether it is registered.
  if (isOwnAddress && !(await isLetIn(sb, caller))) throw new FunctionError(403, NOT_YET)
  await mustControl(work, email)
  if (newEmail === brandCoach && caller !== adminEmail)
    throw new FunctionError(400, 'הכתובת החדשה כבר קיימת במערכת')

  // The rows move with the account. The database refuses an address that belongs to somebody.
  const move = { p_old: oldEmail, p_new: newEmail, p_by_himself: isOwnAddress }
  const { name, phone } = body as { name?: string; phone?: string }
  const update = sb.from('coaches').update({ email: newEmail, name, phone })
  if (isOfCoach || isMoved)
    await dataOf(sb.transaction([sb.rpc('rename_coach_email', move), update.eq('email', newEmail)]))
  else if (isKnown) await dataOf(sb.rpc('rename_client_email', move))
  return { ok: true }
}

async function deleteAccount(work: Work, email: string) {
  const { sb, caller } = work
  if (!email) throw new FunctionError(400, 'bad input')
  if (email !== caller) await mustManage(sb, caller)
  await mustControl(work, email)
  if (await isCoach(sb, email)) throw new FunctionError(400, 'coach accounts must be removed by an admin')

  return { ok: true, deleted: await dataOf(sb.rpc('delete_client_data', { p_email: email, p_by: caller })) }
}

async function mustManage(sb: Client, caller: string): Promise<void> {
  if (!(await dataOf(sb.rpc('manages_accounts', { p_caller: caller }))))
    throw new FunctionError(403, 'forbidden')
}

const rightTo = async (sb: Client, caller: string, email: string) =>
  (await dataOf(sb.rpc('account_right', { p_caller: caller, p_email: email })))!

/**
 * Refuses to move or delete an account, unless it is the caller's own, or a trainee's who never had another coach. If the
 * caller signed in to their own account with a borrowed key, they may do only what its lender may.
 */
async function mustControl({ sb, caller, lender, adminEmail }: Work, email: string): Promise<void> {
  const isOwn = email === caller
  if (isOwn && !lender) return
  const who = !isOwn ? caller : lender === 'platform' ? adminEmail : lender!
  const right = await rightTo(sb, who, email)
  if (right !== 'all') throw new FunctionError(403, isOwn ? BORROWED : REFUSED[right]!)
}

/**
 * Returns whether the caller has been let in. A coach waiting for approval could otherwise take an address that looks
 * like a well-known coach's, and be approved under it. The same holds for trainees.
 */
async function isLetIn(sb: Client, caller: string): Promise<boolean> {
  const coach = await dataOf(sb.from('coaches').select('role').eq('email', caller).maybeOne())
  return coach?.role !== 'pending' && (await dataOf(sb.rpc('is_member', { p_email: caller }))) === true
}

const isCoach = async (sb: Client, email: string) =>
  (await dataOf(sb.from('coaches').select('email').eq('email', email).maybeOne())) !== null

const isTrainee = async (sb: Client, email: string) =>
  (await dataOf(sb.from('clients').select('email').eq('email', email).maybeOne())) !== null
