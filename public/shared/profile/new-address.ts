/** Changes a trainee's email address. The database moves the rows, files and sign-in account in one step. */
import { sb } from '../../backend.ts'
import { isUnanswered } from '../../rows/once.ts'

/** Changes whose answer got lost, from old to new address. They may have been made. */
const unsure = new Map<string, string>()

/** Checks whether the new address is free. `moved`: an earlier press has made the change, but its answer got lost. */
export async function newAddress(from: string, to: string): Promise<'free' | 'taken' | 'moved'> {
  const { data } = await sb.from('clients').select('email').in('email', [from, to])
  const existing = new Set(data?.map(({ email }) => email))
  if (!existing.has(to)) return 'free'
  return unsure.get(from) === to && !existing.has(from) ? 'moved' : 'taken'
}

export async function moveTo(from: string, to: string) {
  const answer = await sb.rpc('rename_client_email', { p_old: from, p_new: to })
  if (isUnanswered(answer)) unsure.set(from, to)
  return answer
}
