/** Reads request bodies, with limits on their length and on the time they take. File uploads go to `storage/`. */
import { malformed, Refusal } from './refusal.ts'

export const KB = 1024
export const MB = 1024 * KB

/** In bytes. Enough for text that people write: even a plan with its full history stays far below this. */
const LONGEST = 4 * MB
/** How long to wait for a body, in ms. */
const LONGEST_WAIT = 30_000

/** Returns the record or the list in a JSON body. `longest` is in bytes. */
export async function recordIn(request: Request, longest = LONGEST): Promise<Record<string, unknown>> {
  const { headers } = request
  if (headers.has('transfer-encoding') || Number(headers.get('content-length')) > longest) {
    throw new Refusal(413, 'too_long', 'The body is too long, or does not say how long it is')
  }
  const json = await withTimeout(request.text().catch(() => ''))
  refuseManyValues(json)
  try {
    const body = JSON.parse(json)
    if (typeof body === 'object' && body !== null) return body
  } catch {
    // Not JSON at all.
  }
  throw malformed('The body is not a JSON record')
}

/** Far more than a plan or a menu has. A text or a file counts as one value, whatever its length. */
const MOST_VALUES = 200_000
/** A questionnaire has about a hundred. A body with `MOST_VALUES` would block the server for half a second. */
export const MOST_VALUES_OF_VISITORS = 10_000
/** Shorter texts are parsed quickly, whatever they contain, so nothing in them is counted. */
const SHORT = 256 * KB

/** Millions of tiny values, such as `[[],[],…`, take seconds to parse, and twenty times the text's size in memory. */
export function refuseManyValues(json: string, most = MOST_VALUES) {
  if (json.length > SHORT && valuesIn(json, most) > most) {
    throw malformed('The body holds too many values')
  }
}

/** Counts the characters that begin a value. Long texts and encoded files contain few of them. */
function valuesIn(json: string, most: number): number {
  let count = 0
  for (const mark of [',', '[', '{']) {
    for (let at = json.indexOf(mark); at >= 0 && count <= most; at = json.indexOf(mark, at + 1)) count++
  }
  return count
}

/**
 * Turns a connection that the sender closed into a refusal, so that it isn't logged as a server failure. Use it only
 * on reading the body: a lost database connection throws the same code.
 */
export const refusalIfCutOff = (error: unknown): unknown =>
  (error as { code?: string }).code === 'ECONNRESET'
    ? new Refusal(400, 'cut_off', 'The body was cut off')
    : error

/** Refuses a body that takes too long to arrive, so that idle senders don't hold connections open. */
export function withTimeout<T>(reading: Promise<T>): Promise<T> {
  return new Promise((done, failed) => {
    const alarm = setTimeout(
      () => failed(new Refusal(408, 'too_slow', 'The body did not arrive')),
      LONGEST_WAIT,
    )
    const settled =
      <V>(settle: (value: V) => void) =>
      (value: V) => {
        clearTimeout(alarm)
        settle(value)
      }
    reading.then(settled(done), settled(failed))
  })
}
