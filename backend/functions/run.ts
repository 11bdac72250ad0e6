/** Runs a server function: admits the caller, reads the body, and turns the function's result into a response. */
import { type Call, dataOf, type ServerFunction } from '../../functions/function.ts'
import type { Backend } from '../backend.ts'
import { MB, MOST_VALUES_OF_VISITORS, refusalIfCutOff, withTimeout } from '../body.ts'
import { photosLimit, visitorsLimit } from '../large-bodies.ts'
import { logOf } from '../log.ts'
import { outsideOf } from '../outside/outside.ts'
import { admit } from './admission.ts'
import { answerOf, failureOf, json } from './answers.ts'
import { readBody } from './body.ts'
import { directClient } from './direct-client.ts'

export type Runner = (serverFunction: ServerFunction, request: Request) => Promise<Response>

export function runnerOf(backend: Backend): Runner {
  const sb = directClient(backend)
  const outside = outsideOf(backend.settings)
  const log = logOf(backend)

  return async (serverFunction, request) => {
    try {
      const admission = await admit(serverFunction, request, backend.settings, sb)
      if (admission instanceof Response) return admission
      const { caller } = admission
      // Anybody with an email address can sign in. Only coaches and trainees may send photos, and take longer to send.
      const isMember =
        !!serverFunction.megabytes && !!caller && !!(await dataOf(sb.rpc('is_member', { p_email: caller })))
      const longest = ((isMember || !caller ? serverFunction.megabytes : null) ?? 1) * MB
      const length = Number(request.headers.get('content-length') ?? longest)
      if (length > longest) return tooLarge()
      const [limit, person] = caller ? [photosLimit, caller] : [visitorsLimit, 'visitor']
      return await limit.run(length, person, () =>
        answer(serverFunction, request, { caller, isMember, longest }),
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
    { caller, isMember, longest }: { caller: string | null; isMember: boolean; longest: number },
  ): Promise<Response> {
    const reading = readBody(request, longest, caller ? undefined : MOST_VALUES_OF_VISITORS).catch(
      (error) => {
        throw refusalIfCutOff(error)
      },
    )
    const sent = await (isMember ? reading : withTimeout(reading))
    if (!sent) return tooLarge()
    const { adminEmail, siteUrl, brandCoach, intake, shop } = backend.settings
    const call = {
      caller,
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

const tooLarge = () => json({ error: 'הבקשה גדולה מדי' }, 413)
