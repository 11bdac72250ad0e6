/**
 * Questions that a page's first screen waits for. They stand in the page's `first.ts`, which runs as soon as the client
 * library has come: the answers are on their way while the rest of the page's code still is.
 */
import { sb } from '../backend.ts'

/** The first who asks gets the answer to the early question, if it was asked for the same person; later ones ask anew. */
export function early<T>(ask: (email: string) => PromiseLike<T>): (email: string) => Promise<T> {
  let first: Promise<{ email: string; answer: Promise<T> } | null> = sb.auth
    .session()
    .then((session) => session && { email: session.email, answer: Promise.resolve(ask(session.email)) })
  return async (email) => {
    const asked = await first
    first = Promise.resolve(null)
    return asked?.email === email ? asked.answer : ask(email)
  }
}
