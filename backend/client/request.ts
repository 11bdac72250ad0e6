/** Sends one request to the server and returns its answer. Never throws: failures are returned as `error`. */

export interface Failure {
  /** PostgreSQL's error code, or one for an invalid token. Empty if no answer came. */
  code: string
  message: string
  /** The HTTP status, or 0 if no answer came. */
  status: number
  /** What an earlier press has stored, if this one failed for that reason. */
  stored?: unknown
}

export type Answer<T> = { data: T; error: null } | { data: null; error: Failure }

export interface RequestOptions {
  /** Sent as JSON, unless it is a file. */
  body?: unknown
  headers?: Record<string, string>
  keepalive?: boolean
  /** The timeout, for requests that take longer than usual: file uploads and the AI. */
  seconds?: number
}

/** The default timeout, in seconds. Without one, a request over a dead connection would hang for minutes. */
const LONGEST = 30

export interface PlainRequest extends RequestInit {
  headers?: Record<string, string>
}

/** What the parts of the client share. */
export interface Connection {
  /** The backend's address, without a trailing slash. */
  url: string
  /** Sends a request as the signed-in person. Renews an invalid token once. */
  fetch(path: string, request?: PlainRequest): Promise<Response>
  ask<T>(path: string, options?: RequestOptions): Promise<Answer<T>>
}

/** How far the server's clock is ahead of this device's, in ms. Phones can be hours off. */
let ahead = Number.NEGATIVE_INFINITY

/** Every answer arrives late, so the largest difference is the best. A much smaller one: the device's clock was set. */
function compareClocks({ headers }: Response, asked: number): void {
  if (Date.now() - asked > 60_000) return // the device was asleep, or its clock has just been set
  const difference = Date.parse(headers.get('server-time') ?? '') - Date.now()
  if (difference > ahead || ahead - difference > 60_000) ahead = difference
}

/** Converts a time of this device (in ms since 1970) to the server's. */
export const serverTime = (time: number): string =>
  new Date(time + (Number.isFinite(ahead) ? ahead : 0)).toISOString()

/** Replaces the browser's own message, which differs between browsers. Pages recognise this case by `status: 0`. */
const NO_ANSWER = 'אין חיבור לשרת. בדוק את החיבור לאינטרנט ונסה שוב.'

const NOT_DONE = 'השרת לא ענה. נסה שוב בעוד רגע.'
const NOT_TAKEN = 'הבקשה לא התקבלה. רענן את הדף ונסה שוב.'
/** The row rules refused the change. */
export const NOT_ALLOWED = 'אין לך הרשאה לפעולה הזאת'
const UNFIT = 'אחד הפרטים לא תקין. בדוק ונסה שוב.'

/**
 * Messages for users, by PostgreSQL error code. PostgreSQL's own messages are for developers, so only server functions
 * get them, for their log. Messages that a procedure raises are meant for users and stay as they are.
 */
const wordsOf: Readonly<Record<string, string>> = {
  '22003': 'המספר גדול מדי',
  '22007': 'אין תאריך כזה',
  '22008': 'אין תאריך כזה',
  '22P02': UNFIT,
  '23502': 'חסר פרט שחובה למלא',
  '23503': 'הפריט הזה כבר נמחק. רענן את הדף.',
  '23505': 'זה כבר קיים במערכת',
  '23514': UNFIT,
  '42501': NOT_ALLOWED,
  '55P03': NOT_DONE, // waited too long for a lock
  '57014': NOT_DONE, // took too long
  too_long: 'הטקסט ארוך מדי. קצר אותו ונסה שוב.',
}

/** Returns the server's message if it is Hebrew, and otherwise a Hebrew one for its error code or its HTTP status. */
export const messageForUsers = (message: string | undefined, code: string, status: number): string =>
  message && /[א-ת]/.test(message) ? message : (wordsOf[code] ?? (status >= 500 ? NOT_DONE : NOT_TAKEN))

export const failure = (code: string, message: string, status = 0): { data: null; error: Failure } => ({
  data: null,
  error: { code, message, status },
})

interface SendOptions {
  /** Replaces `fetch`. */
  fetcher?: (address: string, request: PlainRequest) => Promise<Response>
  /** While this returns a promise, the person has to sign in again, and the request doesn't time out. */
  signingIn?: () => Promise<void> | null
  /** Transforms the response text before it is parsed. */
  transform?: (text: string) => string
}

/** Requests of a hidden page must outlive it: the browser may be closing it, with a last save on its way. */
const isLeaving = (): boolean => 'document' in globalThis && document.hidden
/** In bytes. Browsers refuse to keep more than 64 KiB alive. */
const MOST_KEPT_ALIVE = 50_000

export async function send<T>(
  address: string,
  options: RequestOptions,
  { fetcher = fetch, signingIn = () => null, transform = (text) => text }: SendOptions = {},
): Promise<Answer<T>> {
  const { body, headers, seconds = LONGEST } = options
  const isFile = body instanceof Blob || body instanceof ArrayBuffer || ArrayBuffer.isView(body)
  const sent = isFile ? (body as Blob | ArrayBuffer) : JSON.stringify(body)
  const { keepalive = isLeaving() && !isFile && new Blob([sent ?? '']).size < MOST_KEPT_ALIVE } = options
  const timeout = new AbortController()
  const timeIsUp = async () => {
    const signedIn = signingIn()
    if (!signedIn) return timeout.abort()
    await signedIn
    timer = setTimeout(timeIsUp, seconds * 1000)
  }
  let timer = setTimeout(timeIsUp, seconds * 1000)
  const timedOut = new Promise<never>((_, fail) => timeout.signal.addEventListener('abort', fail))
  const asked = Date.now()
  try {
    const answering = fetcher(address, {
      method: body === undefined ? 'GET' : 'POST',
      keepalive,
      signal: timeout.signal,
      headers: body === undefined || isFile ? headers : { 'content-type': 'application/json', ...headers },
      body: sent,
    })
    const response = await Promise.race([answering, timedOut])
    compareClocks(response, asked)
    const text = await Promise.race([response.text(), timedOut])
    const content = parsed(transform(text))
    if (response.ok) return { data: (content ?? null) as T, error: null }
    const { code = '', message, error, stored } = (content ?? {}) as Partial<Failure> & { error?: string }
    const serverMessage = message ?? error
    const words =
      'document' in globalThis ? messageForUsers(serverMessage, code, response.status) : serverMessage
    return { data: null, error: { code, message: words ?? NOT_TAKEN, status: response.status, stored } }
  } catch {
    return failure('', NO_ANSWER)
  } finally {
    clearTimeout(timer)
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
