/** What comes with a request: never too long, and never too late. Files, which take their time, go to the storage. */
import { malformed, Refusal } from './data/refusal.ts'

export const KB = 1024
export const MB = 1024 * KB

/** For text that people wrote: a plan with all that it has ever been stays far below this. */
const LONGEST = 4 * MB
/** A body that is still not there after so long never comes. */
const LONGEST_WAIT = 30_000

/** The record, or the list, in a JSON body. */
export async function recordIn(request: Request, longest = LONGEST): Promise<Record<string, unknown>> {
  const { headers } = request
  if (headers.has('transfer-encoding') || Number(headers.get('content-length')) > longest) {
    throw new Refusal(413, 'too_long', 'The body is too long, or does not say how long it is')
  }
  const json = await inTime(request.text().catch(() => ''))
  refuseManyValues(json)
  try {
    const body = JSON.parse(json)
    if (typeof body === 'object' && body !== null) return body
  } catch {
    // Not JSON at all.
  }
  throw malformed('The body is not a JSON record')
}

/** Far more than a plan or a menu holds. A text or a file is one value, however long. */
const MOST_VALUES = 200_000
/** A questionnaire has some hundred. With as many as a plan may have, each one would stop the server for half a second. */
export const MOST_VALUES_OF_VISITORS = 10_000
const SHORT = 256 * KB

/** Millions of tiny values, such as `[[],[],…`, take seconds to parse, and twenty times the text's length in memory. */
export function refuseManyValues(json: string, most = MOST_VALUES) {
  if (json.length > SHORT && valuesIn(json, most) > most) {
    throw malformed('The body holds too many values')
  }
}

/** Counts what begins a value. In a text of files and words there is little of it. */
function valuesIn(json: string, most: number): number {
  let count = 0
  for (const mark of [',', '[', '{']) {
    for (let at = json.indexOf(mark); at >= 0 && count <= most; at = json.indexOf(mark, at + 1)) count++
  }
  return count
}

/** Whoever was sending has gone: no failure of ours, and nobody hears the answer. The database's line may fail alike. */
export const senderGone = (error: unknown): unknown =>
  (error as { code?: string }).code === 'ECONNRESET'
    ? new Refusal(400, 'cut_off', 'The body was cut off')
    : error

/** What is read of a request, or a refusal when it takes too long: nobody holds a connection for nothing. */
export function inTime<T>(reading: Promise<T>): Promise<T> {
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
