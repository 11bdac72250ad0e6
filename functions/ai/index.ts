/**
 * Forwards a request to the AI service, so that no page needs its key. Returns the service's answer unchanged, also if
 * it is a failure. The page charges the credits that a request costs.
 */
import type { ServerFunction } from '../function.ts'
import { countAiRequest } from '../jobs/ai-use.ts'
import { pagesRequest } from './request.ts'

export default {
  admits: 'signed-in',
  megabytes: 150, // five files of 20 MB, a third larger as base64
  async answer({ body, outside, caller, sb }) {
    const request = pagesRequest(body)
    await countAiRequest({ sb, outside, caller })
    const answer = await outside.ai(JSON.stringify(request))
    return new Response(answer.body, {
      status: answer.status,
      headers: { 'content-type': 'application/json' },
    })
  },
} satisfies ServerFunction
