/** Checks that the caller may work on a trainee, because a server function's `sb` bypasses the row rules. */
import type { Tables } from '../../backend/client/client.ts'
import { storedAddress } from '../../domain/address.ts'
import { type Call, FunctionError, text } from '../function.ts'
import { read } from './read.ts'

type Trainee = Tables['clients']['row']

/**
 * Returns the trainee's row to the owner, the trainee's coach and the deputies who see them. Refuses everybody else.
 */
export async function traineeFor(
  { sb, settings, caller }: Pick<Call, 'sb' | 'settings'> & { caller: string },
  address: unknown,
): Promise<Trainee> {
  const email = storedAddress(text(address))
  if (!email) throw new FunctionError(400, 'חסר מתאמן')
  const isOwner = caller === settings.adminEmail
  const own = isOwner ? [] : await read(sb.rpc('trainees_of', { p_coach: caller }))
  const forbidden = new FunctionError(403, 'אין הרשאה למתאמן הזה')
  // Refuses before the lookup. Otherwise anybody who signs in could find out which addresses are trainees'.
  if (!isOwner && !own.length) throw forbidden
  const trainee = await read(sb.from('clients').select().eq('email', email).maybeOne())
  if (!trainee) throw new FunctionError(404, 'המתאמן לא נמצא')
  if (!isOwner && !own.includes(email)) throw forbidden
  return trainee
}
