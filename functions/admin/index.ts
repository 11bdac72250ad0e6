/**
 * Works on sign-in accounts for those who may not do so themselves: sets a password, changes a sign-in address,
 * deletes an account. Each action asks first who calls, and whose account it is.
 */
import type { Client } from '../../backend/client/client.ts'
import { dataOf, Refusal, type ServerFunction, text } from '../function.ts'
import { canManage, isKnown, ownsDeputy, ownsTrainee, type Standing, standingOf } from './standing.ts'

interface Work {
  sb: Client
  caller: Standing
  standing(email: string): Promise<Standing>
}

const NOT_YOURS = 'המתאמן אינו שייך אליך'
const SHORTEST_PASSWORD = 6

export default {
  admits: 'signed-in',
  async answer({ caller, body, sb, settings }) {
    const standing = (email: string) => standingOf(sb, settings.adminEmail, email)
    const work = { sb, standing, caller: await standing(caller) }
    switch (body.action) {
      case 'set_password':
        return setPassword(work, address(body.email), body.password)
      case 'rename_email':
        return renameEmail(work, address(body.old_email), address(body.new_email))
      case 'delete_account':
        return deleteAccount(work, address(body.email))
      default:
        throw new Refusal(400, 'unknown action')
    }
  },
} satisfies ServerFunction

/** Addresses are kept in lower case: compared otherwise, capitals would get past every check. */
const address = (value: unknown) => text(value).toLowerCase()

async function setPassword({ sb, caller, standing }: Work, email: string, password: unknown) {
  if (!canManage(caller)) throw new Refusal(403, 'forbidden')
  if (!email || typeof password !== 'string' || password.length < SHORTEST_PASSWORD) {
    throw new Refusal(400, 'bad input')
  }
  const target = await standing(email)
  const isTrainee = ownsTrainee(caller, target)
  if (!isTrainee && !ownsDeputy(caller, target)) throw new Refusal(403, NOT_YOURS)
  const account = await dataOf(sb.auth.admin.find(email))
  if (!account) await dataOf(sb.auth.admin.create(email, password))
  else if (isTrainee) await dataOf(sb.auth.admin.setPassword(email, password))
  else throw new Refusal(403, NOT_YOURS) // a deputy who can sign in already keeps his own password
  return { ok: true }
}

async function renameEmail({ sb, caller, standing }: Work, oldEmail: string, newEmail: string) {
  if (!oldEmail || !newEmail) throw new Refusal(400, 'bad input')
  const isHimself = oldEmail === caller.email
  if (!isHimself && !canManage(caller)) throw new Refusal(403, 'forbidden')
  if (oldEmail === newEmail) return { ok: true }

  const [from, to] = await Promise.all([standing(oldEmail), standing(newEmail)])
  // The panel changes a trainee's account first and his rows then. When the rows fail, the account comes back.
  const isWayBack = canManage(caller) && !isKnown(from) && to.trainee !== null && ownsTrainee(caller, to)
  if (!isHimself && !isWayBack && !ownsTrainee(caller, from)) throw new Refusal(403, NOT_YOURS)
  if (from.isOwner) throw new Refusal(400, 'כתובת בעל הפלטפורמה נקבעת בהגדרות השרת')
  if (isKnown(to) && !isWayBack) throw new Refusal(400, 'הכתובת החדשה כבר קיימת במערכת')

  const names = { p_old: oldEmail, p_new: newEmail }
  // A coach, and whoever renames himself, has nobody who would move his rows afterwards: one step for all.
  if (from.coach) await dataOf(sb.rpc('rename_coach_email', names))
  else if (from.trainee && isHimself) await dataOf(sb.rpc('rename_client_email', names))
  else if (await dataOf(sb.auth.admin.find(oldEmail)))
    await dataOf(sb.auth.admin.setEmail(oldEmail, newEmail))
  return { ok: true }
}

async function deleteAccount({ sb, caller, standing }: Work, email: string) {
  if (!email) throw new Refusal(400, 'bad input')
  const isHimself = email === caller.email
  if (!isHimself && !canManage(caller)) throw new Refusal(403, 'forbidden')
  const target = await standing(email)
  if (!isHimself && !ownsTrainee(caller, target)) throw new Refusal(403, NOT_YOURS)
  if (target.coach) throw new Refusal(400, 'coach accounts must be removed by an admin')

  const deleted = await dataOf(sb.rpc('delete_client_data', { p_email: email }))
  await dataOf(sb.storage('body-photos').removeFolder(email))
  await dataOf(sb.storage('client-files').removeOf(email))
  if (await dataOf(sb.auth.admin.find(email))) await dataOf(sb.auth.admin.remove(email))
  return { ok: true, deleted }
}
