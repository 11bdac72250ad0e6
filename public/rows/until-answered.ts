import type { Answer } from '../../backend/client/client.ts'
import { backOnline } from '../device/connection.ts'
import { isUnanswered } from './answers.ts'

/**
 * For background work: sends a request again whenever the connection is back, until it is stored or refused. The request
 * must be safe to repeat.
 */
export async function untilAnswered<T>(send: () => PromiseLike<Answer<T>>): Promise<Answer<T>> {
  for (;;) {
    const answer = await send()
    if (!isUnanswered(answer)) return answer
    await backOnline()
  }
}
