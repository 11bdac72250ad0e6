/**
 * Answers trainees in their coach's name while the coach is away and has bought autopilot hours. The database queues
 * the questions and gives the coach two minutes to answer. This runs every minute and answers what is due.
 */
import { onFirstUse } from '../../domain/on-first-use.ts'
import type { Call, ServerFunction } from '../function.ts'
import { askAi } from '../jobs/ai.ts'
import { coachOrOwner, startOf, traineeName } from '../jobs/names.ts'
import { pushNotice } from '../jobs/push.ts'
import { read } from '../jobs/read.ts'
import { readExercises, readTrainee, requestFor } from './context.ts'
import { holdsFile } from './conversation.ts'
import {
  asksWhoWrites,
  claimsToBeHuman,
  detectEscalation,
  escalationReply,
  LEFT_TO_COACH,
} from './escalation.ts'

interface Item {
  id: number
  coach_email: string
  client_email: string
  message_text: string
  state: string
}
type ReadLibrary = () => ReturnType<typeof readExercises>

const CLAUDE_MODEL = 'claude-haiku-4-5-20251001'
const MAX_TOKENS = 500
/** The coach's history shows the AI's own token count raised to this percentage. */
const TOKEN_MARKUP = 115

export default {
  admits: 'scheduler',
  async answer(call) {
    const { data: claimed, error } = await call.sb.rpc('claim_replies', {})
    if (error) {
      console.error('[autopilot] claim:', error.message)
      return new Response('error', { status: 500 })
    }
    if (!claimed.length) return 'ok — nothing to process'
    const readLibrary = onFirstUse(() => readExercises(call.sb))
    // Items that the coach has answered come back already done.
    const open = (claimed as Item[]).filter(({ state }) => state !== 'answered')
    await Promise.all(
      open.map((item) =>
        item.state === 'reply' ? processItem(call, item, readLibrary) : leaveToCoach(call, item),
      ),
    )
    return `ok — processed ${claimed.length}`
  },
} satisfies ServerFunction

/** Never throws, so that one failed answer doesn't hold up the others. */
async function processItem(call: Call, item: Item, readLibrary: ReadLibrary): Promise<void> {
  try {
    await reply(call, item, readLibrary)
  } catch (error) {
    console.error(`[autopilot] item ${item.id}:`, error)
    await release(call, item).catch((error) => console.error(`[autopilot] item ${item.id}:`, error))
  }
}

async function reply(call: Call, item: Item, readLibrary: ReadLibrary): Promise<void> {
  const question = item.message_text ?? ''
  const isUrgentQuestion = detectEscalation(question)
  const trainee = await readTrainee(call.sb, item.client_email)
  const handedOver = escalationReply(coachOrOwner(trainee).to)
  const answer =
    isUrgentQuestion || asksWhoWrites(question) || holdsFile(question)
      ? { text: LEFT_TO_COACH, inputTokens: 5, outputTokens: 5 }
      : await askAi(call, {
          model: CLAUDE_MODEL,
          max_tokens: MAX_TOKENS,
          ...(await requestFor(call.sb, item, trainee, readLibrary)),
        })
  const written = answer.text.trim()
  const isLeft = written.includes(LEFT_TO_COACH) || claimsToBeHuman(written)
  const text = isLeft ? handedOver : written || 'אחזור אליך בהקדם 🙏'
  const isUrgent = isUrgentQuestion || !written || detectEscalation(written)
  const log = await read(
    call.sb.rpc('store_reply', {
      p_item: item.id,
      p_reply: text,
      p_model: CLAUDE_MODEL,
      p_input_tokens: answer.inputTokens,
      p_output_tokens: answer.outputTokens,
      p_billed: Math.ceil(((answer.inputTokens + answer.outputTokens) * TOKEN_MARKUP) / 100),
      p_notice: isUrgent ? 'urgent_question' : isLeft ? 'question' : null,
    }),
  )
  if (log === null) return // the coach answered first, or has switched the autopilot off
  if (await sendPushToCoach(call, item, isUrgent, text))
    await call.sb.from('autopilot_logs').update({ whatsapp_sent: true }).eq('id', log)
}

/** Closes an item without an answer. The coach is told if it is urgent, or if it was only too late for an answer. */
async function leaveToCoach(call: Call, item: Item): Promise<void> {
  const isUrgent = detectEscalation(item.message_text)
  const notice = isUrgent ? 'urgent_question' : item.state === 'late' ? 'question' : null
  const told = await read(call.sb.rpc('leave_reply', { p_item: item.id, p_notice: notice }))
  if (told) await sendPushToCoach(call, { ...item, coach_email: told }, isUrgent)
}

/** Returns the item to the queue for the next run. After five minutes of failures, the coach is alarmed. */
async function release(call: Call, item: Item): Promise<void> {
  const told = await read(call.sb.rpc('release_reply', { p_item: item.id }))
  if (told) await sendPushToCoach(call, { ...item, coach_email: told }, true)
}

/**
 * Returns whether the coach's phone received the notice. Never throws, because the trainee has already been answered.
 */
async function sendPushToCoach(call: Call, item: Item, isUrgent: boolean, reply?: string): Promise<boolean> {
  const { coach_email: coach, client_email: email } = item
  try {
    const row = await read(call.sb.from('clients').select('name').eq('email', email).maybeOne())
    const name = traineeName({ email, name: row?.name ?? null })
    const preview = [item.message_text ?? '', ...(reply ? [reply] : [])].map((text) => startOf(text, 60))
    const title = isUrgent ? `🚨 דחוף — ${name}` : `✈️ טייס אוטומטי — ${name}`
    return (
      (await pushNotice(call, [coach], { title, body: startOf(`${name}: ${preview.join(' → ')}`, 100) })) > 0
    )
  } catch {
    return false
  }
}
