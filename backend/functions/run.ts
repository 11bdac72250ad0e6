/** Runs a server function: admits the caller, reads the body, and turns the function's result into a response. */
import { type Call, dataOf, type ServerFunction } from '../../functions/function.ts'
import type { Backend } from '../backend.ts'
import {
  KB,
  LONGEST_WAIT,
  lengthOf,
  MB,
  MOST_VALUES_OF_VISITORS,
  refuseManyValues,
  SLOWEST_UPLOAD,
} from '../body.ts'
import { photosLimit, visitorsLimit } from '../large-bodies.ts'
import { PersonalLimiters } from '../limiter.ts'
import { logOf } from '../log.ts'
import { outsideOf } from '../outside/outside.ts'
import { type Admitted, admit } from './admission.ts'
import { answerOf, failureOf } from './answers.ts'
import { directClient } from './direct-client.ts'

/** How many calls of one account run at once. The AI takes a minute for some, so this is more than any page needs. */
const AT_ONCE = 10

/** In bytes. */
const MOST_OF_STRANGERS = 64 * KB

export type Runner = (serverFunction: ServerFunction, request: Request) => Promise<Response>

export function runnerOf(backend: Backend): Runner {
  const sb = directClient(backend)
  const outside = outsideOf(backend.settings)
  const log = logOf(backend)
  const accounts = new PersonalLimiters(AT_ONCE)

  return async (serverFunction, request) => {
    try {
      const admission = await admit(serverFunction, request, backend.settings, sb)
      if (admission instanceof Response) return admission
      const { caller } = admission
      // Anybody with an email address can sign in. Of signed-in people, only coaches and trainees may send long bodies, and
      // take longer to send. Visitors may too: they send photos with a questionnaire.
      const isLong = !!caller && lengthOf(request, Number.POSITIVE_INFINITY) > MOST_OF_STRANGERS
      const isMember = isLong && (await dataOf(sb.rpc('is_member', { p_email: caller })))
      const longest = isLong && !isMember ? MOST_OF_STRANGERS : (serverFunction.megabytes ?? 1) * MB
      const sender = {
        dataDir: backend.settings.dataDir,
        person: caller,
        longest,
        patience: isMember || !caller ? SLOWEST_UPLOAD : undefined,
        silence: caller ? undefined : LONGEST_WAIT,
      }
      const limit = caller ? photosLimit : visitorsLimit
      return await limit.run(request, sender, (body) =>
        accounts.run(caller, () => answer(serverFunction, request, admission, body)),
      )
    } catch (error) {
      const answer = failureOf(error, serverFunction.admits === 'scheduler')
      if (answer.status === 500) log(request, error)
      return answer
    }
  }

  async function answer(
    serverFunction: ServerFunction,
    request: Request,
    admitted: Admitted,
    body: string,
  ): Promise<Response> {
    const sent = sentIn(body, admitted.caller ? undefined : MOST_VALUES_OF_VISITORS)
    const { adminEmail, siteUrl, brandCoach, intake, shop } = backend.settings
    const call = {
      ...admitted,
      sb,
      outside,
      settings: { adminEmail, siteUrl, brandCoach, intake, shop },
      request,
      query: new URL(request.url).searchParams,
      get body() {
        if ('error' in sent) throw sent.error
        return sent.record
      },
      bodyOrEmpty: 'error' in sent ? {} : sent.record,
    }
    // `caller` is never null for a function that admits only signed-in people.
    const work = serverFunction.answer as (
      given: Call & typeof call,
    ) => ReturnType<typeof serverFunction.answer>
    return answerOf(await work(call))
  }
}

/** Returns the JSON record in a body, or the error from parsing it. Other JSON becomes an empty record. */
function sentIn(json: string, mostValues?: number): { record: Record<string, unknown> } | { error: unknown } {
  refuseManyValues(json, mostValues)
  try {
    const content = JSON.parse(json)
    return { record: content && typeof content === 'object' && !Array.isArray(content) ? content : {} }
  } catch (error) {
    return { error }
  }
}
