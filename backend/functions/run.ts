/** Runs one server function: lets the caller in, hands over what the function works with, and words its answer. */
import { type Call, dataOf, type ServerFunction } from '../../functions/function.ts'
import type { Backend } from '../backend.ts'
import { inTime, MB, senderGone } from '../body.ts'
import { logOf } from '../log.ts'
import { outsideOf } from '../outside/outside.ts'
import { admit } from './admission.ts'
import { answerOf, failureOf, json } from './answers.ts'
import { readBody, recordIn, recordOrEmpty } from './body.ts'
import { insideClient } from './inside.ts'

export type Runner = (wanted: ServerFunction, request: Request) => Promise<Response>

export function runnerOf(backend: Backend): Runner {
  const sb = insideClient(backend)
  const outside = outsideOf(backend.settings)
  const log = logOf(backend)

  return async (wanted, request) => {
    try {
      const admission = await admit(wanted, request, backend.settings, sb)
      if (admission instanceof Response) return admission
      const { caller } = admission
      const { adminEmail, siteUrl, brandCoach, intake, shop } = backend.settings
      // Anybody with an address can sign in. Photos, and the time that they take, are for coaches and trainees.
      const isMember =
        !!wanted.megabytes && !!caller && (await dataOf(sb.rpc('is_member', { p_email: caller })))
      const megabytes = (isMember || !caller ? wanted.megabytes : null) ?? 1
      const reading = readBody(request, megabytes * MB).catch((error) => {
        throw senderGone(error)
      })
      const bytes = await (isMember ? reading : inTime(reading))
      if (!bytes) return json({ error: 'הבקשה גדולה מדי' }, 413)
      const call = {
        caller,
        sb,
        outside,
        settings: { adminEmail, siteUrl, brandCoach, intake, shop },
        request,
        query: new URL(request.url).searchParams,
        bytes,
        get body() {
          return recordIn(bytes)
        },
        get bodyOrEmpty() {
          return recordOrEmpty(bytes)
        },
      }
      // Whoever is let in by his token has an address.
      const answer = wanted.answer as (given: Call & typeof call) => ReturnType<typeof wanted.answer>
      return answerOf(await answer(call))
    } catch (error) {
      const answer = failureOf(error, wanted.admits === 'scheduler')
      if (answer.status === 500) log(request, error)
      return answer
    }
  }
}
