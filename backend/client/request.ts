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
}

export interface PlainRequest extends RequestInit {
  headers?: Record<string, string>
}

/** What the parts of the client share. */
export interface Connection {
  /** As the one who signed in; a token that went bad is renewed once. */
  fetch(path: string, request?: PlainRequest): Promise<Response>
  ask<T>(path: string, question?: Question): Promise<Answer<T>>
}

/** Each browser has words of its own for this. Ours say it to a person, and to pages that look for "Failed to fetch". */
const NO_ANSWER = 'אין חיבור לשרת. בדוק את החיבור לאינטרנט ונסה שוב. (Failed to fetch)'

export const failure = (code: string, message: string, status = 0): { data: null; error: Failure } => ({
  data: null,
  error: { code, message, status },
})

export async function send<T>(
  address: string,
  question: Question,
  by: (address: string, request: PlainRequest) => Promise<Response> = fetch,
): Promise<Answer<T>> {
  const { body, method = body === undefined ? 'GET' : 'POST', headers, keepalive } = question
  const isFile = body instanceof Blob || body instanceof ArrayBuffer || ArrayBuffer.isView(body)
  try {
    const response = await by(address, {
      method,
      keepalive,
      headers: body === undefined || isFile ? headers : { 'content-type': 'application/json', ...headers },
      body: isFile ? (body as BodyInit) : JSON.stringify(body),
    })
    const text = await response.text()
    const content = parsed(text)
    if (response.ok) return { data: (content ?? null) as T, error: null }
    const { code, message, error } = (content ?? {}) as { code?: string; message?: string; error?: string }
    return failure(code ?? '', message ?? error ?? `HTTP ${response.status}`, response.status)
  } catch {
    return failure('', NO_ANSWER)
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
