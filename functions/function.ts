/**
 * What a server function is. A new one is a folder with an `index.ts`, and answers at `functions/v1/<folder>`:
 *
 *   export default {
 *     admits: 'signed-in',
 *     async answer({ caller, body, sb }) {
 *       const trainee = text(body.client_email).toLowerCase()
 *       if (!trainee) throw new Refusal(400, 'חסר מתאמן')
 *       const notes = await dataOf(
 *         sb.from('client_notes').select('body').eq('coach_email', caller).eq('client_email', trainee),
 *       )
 *       return { ok: true, notes }
 *     },
 *   } satisfies ServerFunction
 *
 * A returned record is answered as JSON, a text as plain text, a `Response` as it is. `Refusal` gives its
 * status and `{ error }`; any other exception gives 500 and the exception's text.
 */
import type { Answer, Client } from '../backend/client/client.ts'
import type { Outside } from '../backend/outside/outside.ts'
import type { Settings } from '../backend/settings.ts'

export interface Call {
  /** Past all row rules: ask first who calls, and whom the work concerns. */
  sb: Client
  /** AI, push notices, mail and the chat bot. */
  outside: Outside
  settings: Pick<Settings, 'adminEmail' | 'siteUrl' | 'brandCoach' | 'intake' | 'shop'>
  request: Request
  query: URLSearchParams
  /** The JSON record in the body. Reading it throws when there is none. */
  readonly body: Record<string, unknown>
  /** The same, but a body that cannot be read counts as an empty record. */
  readonly bodyOrEmpty: Record<string, unknown>
}

type Result = object | string

interface Traits {
  /** The largest body, in megabytes, where one is not enough. From signed-in people only coaches and trainees may send more. */
  megabytes?: number
  /** How often one network address may call in an hour, where a call reaches somebody's bell or mail. */
  perHour?: number
}

/** Who is let in. Whoever else calls gets 401, and `answer` does not run. */
export type ServerFunction = Traits &
  (
    | {
        /** Anybody with a verified sign-in token. `caller` is its address, and nothing else names the caller. */
        admits: 'signed-in'
        answer(call: Call & { caller: string }): Result | Promise<Result>
      }
    | {
        /** The timetable, which shows the server key. Answers with a plain summary of what was done. */
        admits: 'scheduler'
        answer(call: Call): Result | Promise<Result>
      }
    | {
        /** The timetable, without a `caller`, and signed-in people. */
        admits: 'scheduler or signed-in'
        /** One text for a missing and for a refused token. */
        unknownCaller: string
        answer(call: Call & { caller: string | null }): Result | Promise<Result>
      }
    | {
        /** The chat platform, which shows the secret that the webhook was registered with. Others get 403. */
        admits: 'chat-bot'
        answer(call: Call): Result | Promise<Result>
      }
    | { admits: 'everyone'; answer(call: Call): Result | Promise<Result> }
  )

export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

/** What a question to the backend was answered; its error ends the function with the message and 400, or 503 in an outage. */
export async function dataOf<T>(question: PromiseLike<Answer<T>>): Promise<T> {
  const { data, error } = await question
  if (error) throw new Refusal(error.status === 503 ? 503 : 400, error.message)
  return data
}

/** A text out of the body, without the spaces around it; anything else counts as empty. */
export const text = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
