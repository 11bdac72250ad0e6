/** One question to the server and its answer. Nothing here throws: what went wrong comes back as `error`. */

export interface Failure {
  /** PostgreSQL's own code, or one that names an unusable token; empty when no answer came. */
  code: string
  message: string
  /** HTTP status; 0 when no answer came. */
  status: number
}

export type Answer<T> = { data: T; error: null } | { data: null; error: Failure }

export interface Question {
  method?: string
  /** Sent as JSON, or as it is when it is a file. */
  body?: unknown
  headers?: Record<string, string>
  keepalive?: boolean
  /** How long an answer may take, when that is more than usual: files, the AI. */
  seconds?: number
}

/** On a dead line nothing is refused: a question would hang for minutes, and whoever asked with it. */
const LONGEST = 30

export interface PlainRequest extends RequestInit {
  headers?: Record<string, string>
}

/** What the parts of the client share. */
export interface Connection {
  /** The backend's address, without a slash at the end. */
  url: string
  /** As the one who signed in; a token that went bad is renewed once. */
  fetch(path: string, request?: PlainRequest): Promise<Response>
  ask<T>(path: string, question?: Question): Promise<Answer<T>>
}

/** Each browser has words of its own for this. Pages know it by `status: 0`. */
const NO_ANSWER = 'אין חיבור לשרת. בדוק את החיבור לאינטרנט ונסה שוב.'

const NOT_DONE = 'השרת לא ענה. נסה שוב בעוד רגע.'
const NOT_TAKEN = 'הבקשה לא התקבלה. רענן את הדף ונסה שוב.'
const UNFIT = 'אחד הפרטים לא תקין. בדוק ונסה שוב.'

/**
 * What the database says of a value in words of its own, for programmers: they read them in the log of a server
 * function, people on a page read these. Those of a procedure are meant for people.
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
  '55P03': NOT_DONE, // waited too long for a lock
  '57014': NOT_DONE, // took too long
}

export const failure = (code: string, message: string, status = 0): { data: null; error: Failure } => ({
  data: null,
  error: { code, message, status },
})

interface Way {
  by?: (address: string, request: PlainRequest) => Promise<Response>
  /** Until the asker has signed in again, the question waits without losing patience. */
  away?: () => Promise<void> | null
  /** What the answer's text goes through before it is read. */
  reading?: (text: string) => string
}

export async function send<T>(
  address: string,
  question: Question,
  { by = fetch, away = () => null, reading = (text) => text }: Way = {},
): Promise<Answer<T>> {
  const {
    body,
    method = body === undefined ? 'GET' : 'POST',
    headers,
    keepalive,
    seconds = LONGEST,
  } = question
  const isFile = body instanceof Blob || body instanceof ArrayBuffer || ArrayBuffer.isView(body)
  const patience = new AbortController()
  const run = async () => {
    const back = away()
    if (!back) return patience.abort()
    await back
    timer = setTimeout(run, seconds * 1000)
  }
  let timer = setTimeout(run, seconds * 1000)
  const end = new Promise<never>((_, fail) => patience.signal.addEventListener('abort', fail))
  try {
    const answering = by(address, {
      method,
      keepalive,
      signal: patience.signal,
      headers: body === undefined || isFile ? headers : { 'content-type': 'application/json', ...headers },
      body: isFile ? (body as BodyInit) : JSON.stringify(body),
    })
    const response = await Promise.race([answering, end])
    const text = await Promise.race([response.text(), end])
    const content = parsed(reading(text))
    if (response.ok) return { data: (content ?? null) as T, error: null }
    const { code, message, error } = (content ?? {}) as { code?: string; message?: string; error?: string }
    const told = message ?? error
    const staysAsItIs = !('document' in globalThis) || /[א-ת]/.test(told ?? '')
    const words = staysAsItIs ? told : (wordsOf[code ?? ''] ?? (response.status >= 500 ? NOT_DONE : told))
    return failure(code ?? '', words ?? NOT_TAKEN, response.status)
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
