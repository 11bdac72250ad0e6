/**
 * Answers trainees in their coach's name while the coach is away and has bought autopilot hours. The database queues
 * the questions and gives the coach two minutes to answer. This runs every minute and answers what is due.
 */
import { alarmIn, alarmingPart } from '../../domain/alarm.ts'
import { withoutMarks } from '../../domain/emphasis.ts'
import { onFirstUse } from '../../domain/on-first-use.ts'
import type { Call, ServerFunction } from '../function.ts'
import { askAi } from '../jobs/ai.ts'
import { coachOrOwner, startOf, traineeName } from '../jobs/names.ts'
import { pushNotice } from '../jobs/push.ts'
import { read } from '../jobs/read.ts'
import { type Notice, readAnswer } from './answer.ts'
import { readExercises, readTrainee, requestFor } from './context.ts'
import { holdsFile } from './conversation.ts'
import { asksWhoWrites, EMERGENCY_NUMBERS, escalationReply, LEFT_TO_COACH } from './escalation.ts'

/** See `claim_replies`. */
interface Item {
  id: number
  coach_email: string
  client_email: string
  message_text: string
  state: string
  is_told: boolean
}
type ReadLibrary = () => ReturnType<typeof readExercises>

const CLAUDE_MODEL = 'claude-haiku-4-5-20251001'
const MAX_TOKENS = 500
/** The coach's history shows the AI's own token count raised to this percentage. */
const TOKEN_MARKUP = 115

export default {
  admits: 'scheduler',
  async answer(call) {
    const waiting = await call.sb.from('autopilot_queue').select('id,message_text').isNull('processed_at')
    // Cries for help are answered at once, even while the trainee goes on writing.
    const dangerous = (waiting.data ?? []).filter(
      ({ message_text }) => alarmIn(message_text ?? '') === 'danger',
    )
    const { data: claimed, error } = await call.sb.rpc('claim_replies', {
      p_dangerous: dangerous.map(({ id }) => id),
    })
    if (error) {
      console.error('[autopilot] claim:', error.message)
      return new Response('error', { status: 500 })
    }
    if (!claimed.length) return 'ok — nothing to process'
    const readLibrary = onFirstUse(() => readExercises(call.sb))
    // Items that the coach has answered come back already done.
    const open = claimed.filter(({ state }) => state !== 'answered') as Item[]
    await Promise.all(open.map((item) => processItem(call, item, readLibrary)))
    return `ok — processed ${claimed.length}`
  },
} satisfies ServerFunction

/** Never throws, so that one failed answer doesn't hold up the others. */
async function processItem(call: Call, item: Item, readLibrary: ReadLibrary): Promise<void> {
  try {
    if (item.state === 'reply') await reply(call, item, readLibrary)
    else await leave(call, item, noticeWithoutReply(item))
  } catch (error) {
    console.error(`[autopilot] item ${item.id}:`, error)
    await release(call, item).catch((error) => console.error(`[autopilot] item ${item.id}:`, error))
  }
}

async function reply(call: Call, item: Item, readLibrary: ReadLibrary): Promise<void> {
  const question = item.message_text
  const alarm = alarmIn(question)
  const trainee = await readTrainee(call.sb, item.client_email)
  const coach = await read(call.sb.from('coaches').select('name').eq('email', item.coach_email).maybeOne())
  const answer =
    alarm || asksWhoWrites(question) || holdsFile(question)
      ? { text: LEFT_TO_COACH, inputTokens: 5, outputTokens: 5 }
      : await askAi(call, {
          model: CLAUDE_MODEL,
          max_tokens: MAX_TOKENS,
          ...(await requestFor(call.sb, item, trainee, readLibrary)),
        })
  const written = withoutMarks(answer.text).trim()
  const { notice: found, isSent } = readAnswer(written, coach?.name ?? null)
  const notice = alarm ? 'urgent_question' : found
  const text = [
    isSent && written,
    notice && escalationReply(coachOrOwner(trainee).to),
    notice === 'urgent_question' && alarm !== 'concern' && EMERGENCY_NUMBERS,
  ]
    .filter(Boolean)
    .join('\n')
  const log = await read(
    call.sb.rpc('store_reply', {
      p_item: item.id,
      p_reply: text,
      p_model: CLAUDE_MODEL,
      p_input_tokens: answer.inputTokens,
      p_output_tokens: answer.outputTokens,
      p_billed: Math.ceil(((answer.inputTokens + answer.outputTokens) * TOKEN_MARKUP) / 100),
      p_notice: notice,
      p_text: alarmingPart(question),
    }),
  )
  // The coach answered first, or the trainee is no longer theirs: then somebody else must hear of a cry for help.
  if (log === null) return leave(call, item, notice === 'urgent_question' ? notice : null)
  const isAlarm = notice === 'urgent_question' && !item.is_told
  if (await sendPush(call, item.coach_email, item, isAlarm, text))
    await call.sb.from('autopilot_logs').update({ whatsapp_sent: true }).eq('id', log)
}

/** A late question still needs an answer. For one that is over, only cries for help count. */
function noticeWithoutReply({ state, message_text }: Item): Notice | null {
  const alarm = alarmIn(message_text)
  if (state === 'late') return alarm ? 'urgent_question' : 'question'
  return alarm === 'danger' ? 'urgent_question' : null
}

/** Closes an item without an answer. The notice goes to the trainee's present coach. */
async function leave(call: Call, item: Item, notice: Notice | null): Promise<void> {
  const told = await read(
    call.sb.rpc('leave_reply', {
      p_item: item.id,
      p_notice: notice,
      p_text: alarmingPart(item.message_text),
    }),
  )
  if (told) await sendPush(call, told, item, notice === 'urgent_question')
}

/** Returns the item to the queue for the next run. After five minutes of failures, the coach is alarmed. */
async function release(call: Call, item: Item): Promise<void> {
  const told = await read(
    call.sb.rpc('release_reply', { p_item: item.id, p_text: alarmingPart(item.message_text) }),
  )
  if (told) await sendPush(call, told, item, true)
}

/** Returns whether the phone received the notice. Never throws, because the trainee has already been answered. */
async function sendPush(
  call: Call,
  to: string,
  { client_email: email, message_text }: Item,
  isUrgent: boolean,
  reply?: string,
): Promise<boolean> {
  try {
    const row = await read(call.sb.from('clients').select('name').eq('email', email).maybeOne())
    const name = traineeName({ email, name: row?.name ?? null })
    const preview = [alarmingPart(message_text), ...(reply ? [reply] : [])].map((text) => startOf(text, 60))
    const title = isUrgent ? `🚨 דחוף — ${name}` : `✈️ טייס אוטומטי — ${name}`
    return (
      (await pushNotice(call, [to], { title, body: startOf(`${name}: ${preview.join(' → ')}`, 100) })) > 0
    )
  } catch {
    return false
  }
}
