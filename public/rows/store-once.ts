import type { Answer, Change } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { sendOnce } from './once.ts'

/** Stores one change. If the answer gets lost, asks once more for it. A change that affects no row is refused. */
export async function storeOnce<Data>(change: Change & PromiseLike<Answer<Data>>): Promise<Answer<Data>> {
  const { data, error } = await sendOnce()('', (entry) => sb.transaction([change], entry))
  return error ? { data: null, error } : { data: data[0] as Data, error: null }
}
