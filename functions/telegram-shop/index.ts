/**
 * Receives what buyers write and press in the shop's chat bot. Handles each update once, even if it is delivered again,
 * and always answers "ok": after any other answer, the platform would keep sending the update.
 */
import type { ServerFunction } from '../function.ts'
import { answerPress, answerText, type Message, type Press } from './conversation.ts'

interface Update {
  update_id?: number
  message?: Message
  edited_message?: Message
  callback_query?: Press
}

export default {
  admits: 'chat-bot',
  async answer(call) {
    if (call.request.method !== 'POST') return 'ok'
    const { update_id, message, edited_message, callback_query } = call.bodyOrEmpty as Update
    if (update_id !== undefined) {
      const { error } = await call.sb.from('tg_updates').insert({ update_id })
      if (error) return 'ok'
    }
    try {
      if (callback_query) await answerPress(call, callback_query)
      else await answerText(call, message ?? edited_message)
    } catch (error) {
      console.error('telegram-shop', error)
    }
    return 'ok'
  },
} satisfies ServerFunction
