/** Loads the signed-in user's own row, with retries: the first request may meet a slow clock or an expired token. */
import type { Answer, Failure } from '../../backend/client/client.ts'
import { within } from '../device/connection.ts'

/** True when the token is bad. That never means that the row doesn't exist. */
export const isTokenError = ({ code, status }: Failure): boolean =>
  ['PGRST301', 'PGRST302', 'PGRST303'].includes(code) || status === 401

/** "PGRST301 · the token has expired" */
export const errorLine = ({ code, status, message }: Failure): string =>
  [code || status || '', message.slice(0, 160)].filter(Boolean).join(' · ')

const pause = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds))

/** No retry starts after this many ms: the user has waited long enough to be told. */
const TIMEOUT = 20_000

/** Returns the first answer without an error, or the last failure. Renews an expired token once. */
export async function loadRow<T>(
  run: () => PromiseLike<Answer<T>>,
  renew: () => Promise<unknown>,
  tries = 4,
): Promise<Answer<T>> {
  const end = Date.now() + TIMEOUT
  for (let attempt = 0; ; attempt++) {
    const answer = await soonest(run)
    if (!answer.error || attempt === tries - 1 || Date.now() > end) return answer
    // By the server's clock the token was issued in the future. Wait: a new one would be issued later still.
    if (answer.error.code === 'PGRST303') await pause(2000 * 2 ** attempt)
    else if (attempt === 0 && isTokenError(answer.error)) await renew()
    else await pause(600 * (attempt + 1))
  }
}

/** In seconds. */
const SOON = 5

/**
 * Sends a second request when the first has no answer after `SOON`, and returns whichever comes first. A single request
 * can get lost, and the whole page waits for this one.
 */
async function soonest<T>(run: () => PromiseLike<Answer<T>>): Promise<Answer<T>> {
  const first = Promise.resolve(run())
  return (await within(SOON, first)) ?? Promise.race([first, run()])
}
