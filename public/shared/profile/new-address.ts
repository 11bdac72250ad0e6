/** Changes a trainee's email address. The database moves the rows, files and sign-in account in one step. */
import { sb } from '../../backend.ts'

/** Whether it is another trainee's. If only the new address exists, an earlier press has made the change. */
export async function isTaken(from: string, to: string): Promise<boolean> {
  const { data } = await sb.from('clients').select('email').in('email', [from, to])
  return data?.length === 2
}

/** Does nothing if the change has been made. */
export const moveTo = (from: string, to: string) => sb.rpc('rename_client_email', { p_old: from, p_new: to })
