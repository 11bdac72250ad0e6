/** Reading who somebody is, with patience: a first question may meet a clock that is behind, or a spent token. */
import type { Answer, Failure } from '../../backend/client/client.ts'
import { within } from '../device/line.ts'

/** The token is bad; it never means that there is no such row. */
export const isAuthErr = ({ code, status }: Failure): boolean =>
  ['PGRST301', 'PGRST302', 'PGRST303'].includes(code) || status === 401

/** "PGRST301 · the token has expired" */
export const errLine = ({ code, status, message }: Failure): string =>
  [code || status || '', message.slice(0, 160)].filter(Boolean).join(' · ')

const pause = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds))

/** Nobody waits for longer before he is told. */
const PATIENCE = 20_000

/** The first answer without an error, or the last failed one. A spent token is renewed once. */
export async function loadRow<T>(
  run: () => PromiseLike<Answer<T>>,
  renew: () => Promise<unknown>,
  tries = 4,
): Promise<Answer<T>> {
  const end = Date.now() + PATIENCE
  for (let attempt = 0; ; attempt++) {
    const answer = await soonest(run)
    if (!answer.error || attempt === tries - 1 || Date.now() > end) return answer
    // Issued in the future, by the server's clock: a new token would be issued later still.
    if (answer.error.code === 'PGRST303') await pause(2000 * 2 ** attempt)
    else if (attempt === 0 && isAuthErr(answer.error)) await renew()
    else await pause(600 * (attempt + 1))
  }
}

const SOON = 5

/** A single question can get lost on its way. A whole page waits for this one, so another goes out beside it. */
async function soonest<T>(run: () => PromiseLike<Answer<T>>): Promise<Answer<T>> {
  const first = Promise.resolve(run())
  return (await within(SOON, first)) ?? Promise.race([first, run()])
}
