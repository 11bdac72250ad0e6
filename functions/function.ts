/**
 * Defines server functions. To add one, create a folder with an `index.ts`. It answers at `functions/v1/<folder>`:
 *
 *   export default {
 *     admits: 'signed-in',
 *     async answer({ caller, body, sb }) {
 *       const trainee = text(body.client_email).toLowerCase()
 *       if (!trainee) throw new FunctionError(400, 'חסר מתאמן')
 *       const notes = await dataOf(
 *         sb.from('client_notes').select('body').eq('coach_email', caller).eq('client_email', trainee),
 *       )
 *       return { ok: true, notes }
 *     },
 *   } satisfies ServerFunction
 *
 * A returned record is sent as JSON, a string as plain text, a `Response` unchanged. A `FunctionError` sends its status
 * and `{ error }`. Any other exception sends 500 and the exception's message.
 */
import type { Answer, Client } from '../backend/client/client.ts'
import type { Outside } from '../backend/outside/outside.ts'
import type { Settings } from '../backend/settings.ts'
import { startOf } from './jobs/names.ts'

export interface Call {
  /** Bypasses all row rules: first check who calls, and whether they may work on this person. */
  sb: Client
  /** AI, push notices, mail and the chat bot. */
  outside: Outside
  settings: Pick<Settings, 'adminEmail' | 'siteUrl' | 'brandCoach' | 'intake' | 'shop'>
  request: Request
  query: URLSearchParams
  /** The JSON record in the request body. Reading it throws if there is none. */
  readonly body: Record<string, unknown>
  /** Like `body`, but an unreadable body counts as an empty record. */
  readonly bodyOrEmpty: Record<string, unknown>
}

type Result = object | string

interface Traits {
  /**
   * Maximum body size in megabytes, if one is not enough. Of signed-in people, only coaches and trainees may send more.
   */
  megabytes?: number
  /** Maximum calls per hour from one network address. For functions that ring somebody's bell or send mail. */
  perHour?: number
}

/** Who may call the function. Others get 401, and `answer` doesn't run. */
export type ServerFunction = Traits &
  (
    | {
        /**
         * Anybody with a verified sign-in token. `caller` is the token's address: trust nothing else to name the
         * caller.
         */
        admits: 'signed-in'
        /**
         * `lender` lent the key with which the caller signed in. Null: it is the caller's own. `isEnding`: the device
         * will be signed out soon (`refuseEndingDevice`).
         */
        answer(
          call: Call & { caller: string; lender: string | null; isEnding: boolean },
        ): Result | Promise<Result>
      }
    | {
        /** The timetable, which sends the server key. The answer is a plain summary of what was done. */
        admits: 'scheduler'
        answer(call: Call): Result | Promise<Result>
      }
    | {
        /** The timetable, with `caller` null, and signed-in people. */
        admits: 'scheduler or signed-in'
        /** The error message for a missing or invalid token. */
        unknownCaller: string
        answer(call: Call & { caller: string | null }): Result | Promise<Result>
      }
    | {
        /** The chat platform, which sends the secret that the webhook was registered with. Others get 403. */
        admits: 'chat-bot'
        answer(call: Call): Result | Promise<Result>
      }
    | { admits: 'everyone'; answer(call: Call): Result | Promise<Result> }
  )

export class FunctionError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

/**
 * Returns the data of a backend answer, or throws its error as a refusal: status 503 during an outage, otherwise 400.
 */
export async function dataOf<T>(question: PromiseLike<Answer<T>>): Promise<T> {
  const { data, error } = await question
  if (error) throw new FunctionError(error.status === 503 ? 503 : 400, error.message)
  return data
}

/** Returns a string from the body, trimmed. Anything else counts as empty. */
export const text = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/**
 * The same for a field of a visitor's form, cut to its first letters. Visitors may send megabytes, which the checks and
 * patterns that read the field would take seconds for.
 */
export const visitorText = (value: unknown, letters = 200): string => startOf(text(value), letters)
