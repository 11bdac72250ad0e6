import type { Answer, Change } from '../../backend/client/client.ts'
import { sendOnce } from './once.ts'

/** Stores one change. If the answer gets lost, asks once more for it. A change that affects no row is refused. */
export const storeOnce = <Data>(change: Change & PromiseLike<Answer<Data>>): Promise<Answer<Data>> =>
  sendOnce()(change)
