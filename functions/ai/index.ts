/**
 * Passes a request on to the AI messages service, so that no page ever holds its key. Model, prompt and files
 * are the page's; request and answer go through unread. The platform pays, so it is for coaches and trainees only.
 */
import { dataOf, Refusal, type ServerFunction } from '../function.ts'

export default {
  admits: 'signed-in',
  megabytes: 150, // five files of 20 MB, a third larger as text
  async answer({ bytes, outside, caller, sb }) {
    if (!(await dataOf(sb.rpc('is_member', { p_email: caller })))) {
      throw new Refusal(403, 'אין לחשבון הזה גישה ל-AI')
    }
    const { status, body } = await outside.ai(bytes)
    return new Response(body, { status, headers: { 'content-type': 'application/json' } })
  },
} satisfies ServerFunction
