/**
 * Sends the requests that a page's first screen waits for. The page's `first.ts` calls this as soon as the client
 * library has loaded, while the rest of the page's code is still loading.
 */
import { sb } from '../backend.ts'

/**
 * Calls `ask` at once for the signed-in user. The first call of the returned function gets that answer if it is for the
 * same email; later calls send a new request.
 */
export function prefetch<T>(ask: (email: string) => PromiseLike<T>): (email: string) => Promise<T> {
  let first: Promise<{ email: string; answer: Promise<T> } | null> = sb.auth
    .session()
    .then((session) => session && { email: session.email, answer: Promise.resolve(ask(session.email)) })
  return async (email) => {
    const asked = await first
    first = Promise.resolve(null)
    return asked?.email === email ? asked.answer : ask(email)
  }
}
