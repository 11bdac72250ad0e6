/** Reads request bodies, with limits on their length and on the time they take. File uploads go to `storage/`. */
import { malformed, Refusal } from './refusal.ts'

export const KB = 1024
export const MB = 1024 * KB

/** In bytes. Enough for text that people write: even a plan with its full history stays far below this. */
export const LONGEST = 4 * MB
/** How long to wait for a body, in ms. */
export const LONGEST_WAIT = 30_000
/** The same for videos and for photos sent to the AI: a gym's connection is weak. */
export const SLOWEST_UPLOAD = 20 * 60_000

/** Returns the record or the list in a JSON body. `longest` is in bytes. */
export async function recordIn(request: Request, longest?: number): Promise<Record<string, unknown>> {
  return recordOf(await textIn(request, longest))
}

/** Returns a body as text. `longest` is in bytes. */
export async function textIn(request: Request, longest = LONGEST): Promise<string> {
  if (lengthOf(request, Infinity) > longest) throw tooLong()
  const text = await withTimeout(request.text().catch(() => Promise.reject(cutOff())))
  if (text.length > longest) throw tooLong() // the server's own requests don't announce a length
  return text
}

/** Returns the announced length of a body in bytes, or `unknown` if it comes in pieces without one. */
export const lengthOf = ({ headers }: Request, unknown: number): number =>
  headers.has('transfer-encoding') ? unknown : Number(headers.get('content-length'))

export const tooLong = () => new Refusal(413, 'too_long', 'הבקשה גדולה מדי')

export function recordOf(json: string): Record<string, unknown> {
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

export const cutOff = () => new Refusal(400, 'cut_off', 'The body was cut off')

/**
 * Turns a connection that the sender closed into a refusal, so that it isn't logged as a server failure. Use it only
 * on reading the body: a lost database connection throws the same code.
 */
export const refusalIfCutOff = (error: unknown): unknown =>
  (error as { code?: string }).code === 'ECONNRESET' ? cutOff() : error

export const tooSlow = () => new Refusal(408, 'too_slow', 'The body did not arrive')

/** Refuses a body that takes too long to arrive, so that idle senders don't hold connections open. */
function withTimeout<T>(reading: Promise<T>): Promise<T> {
  return new Promise((done, failed) => {
    const alarm = setTimeout(() => failed(tooSlow()), LONGEST_WAIT)
    reading.then(done, failed).finally(() => clearTimeout(alarm))
  })
}
