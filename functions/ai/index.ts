/**
 * Passes a request on to the AI messages service, so that no page ever holds its key. The answer comes back as it
 * is, and so do the service's failures. What the request costs is the page's business.
 */
import type { ServerFunction } from '../function.ts'
import { countAiRequest } from '../jobs/ai-use.ts'
import { pagesRequest } from './request.ts'

export default {
  admits: 'signed-in',
  megabytes: 150, // five files of 20 MB, a third larger as text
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
