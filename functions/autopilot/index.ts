/**
 * Answers trainees in their coach's name while the coach is away and has bought autopilot hours. The database queues
 * the questions and gives the coach two minutes to answer. This runs every minute and answers what is due.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { type Alarm, alarmIn, searchForAlarm } from '../../domain/alarm.ts'
import { withoutMarks } from '../../domain/emphasis.ts'
import { onFirstUse } from '../../domain/on-first-use.ts'
import type { Call, ServerFunction } from '../function.ts'
import { askAi } from '../jobs/ai.ts'
import { coachOrOwner, startOf, traineeName } from '../jobs/names.ts'
import { pushNotice } from '../jobs/push.ts'
import { read } from '../jobs/read.ts'
import { marksDanger, type Notice, readAnswer } from './answer.ts'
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
/** An item with what the phrases have found in its text: see `searchForAlarm`. */
interface Searched extends Item {
  alarm: Alarm | null
  part: string
}
type ReadLibrary = () => ReturnType<typeof readExercises>

const CLAUDE_MODEL = 'claude-haiku-4-5-20251001'
const MAX_TOKENS = 500
/** The coach's history shows the AI's own token count raised to this percentage. */
const TOKEN_MARKUP = 115

/** How much of a question the coach's bell shows. */
const LONGEST_PART = 200
/** In ms. One by one, hundreds of questions leave the server and the database free for everybody else's requests. */
const GAP = 100
/** How long a run searches for cries for help, in ms. The next one begins after a minute, so no two search at once. */
const SEARCH_TIME = 50_000
/** How long it searches before it answers what is due, in ms. */
const PORTION_TIME = 1000
/** How long the AI may take to judge a question that must ring soon in any case, in ms. */
const SOON = 30_000

export default {
  admits: 'scheduler',
  async answer(call) {
    const end = performance.now() + SEARCH_TIME
    const readLibrary = onFirstUse(() => readExercises(call.sb))
    const known = new Set<number>()
    /** Cries for help that aren't claimed yet. */
    const cries = new Set<number>()
    const work: Promise<void>[] = []
    for (;;) {
      const maySearch = performance.now() < end
      const isSearched = !maySearch || (await findDanger(call, cries))
      const { data, error } = await call.sb.rpc('claim_replies', {
        p_dangerous: [...cries],
        p_known: [...known].filter((id) => !cries.has(id)), // they may have cried for help since
      })
      if (error) {
        console.error('[autopilot] claim:', error.message)
        if (maySearch && cries.size) {
          await pause(PORTION_TIME)
          continue
        }
        if (!known.size) return new Response('error', { status: 500 })
      }
      if (!data?.length && isSearched) break
      for (const item of (data ?? []) as Item[]) {
        known.add(item.id)
        cries.delete(item.id)
        if (item.state === 'answered') continue // by the coach: it comes back already done
        const { alarm, part } = searchForAlarm(item.message_text)
        work.push(processItem(call, { ...item, alarm, part: startOf(part, LONGEST_PART) }, readLibrary))
        await pause(GAP)
      }
    }
    await Promise.all(work)
    return known.size ? `ok — processed ${known.size}` : 'ok — nothing to process'
  },
} satisfies ServerFunction

/**
 * Searches waiting questions with new lines for cries for help, which are answered at once, even while the trainee goes on
 * writing. Stops when it has found some, or after a while, so that they needn't wait for the rest. Returns whether nothing is
 * left to search.
 */
async function findDanger({ sb }: Call, cries: Set<number>): Promise<boolean> {
  const end = performance.now() + PORTION_TIME
  do {
    const { data, error } = await sb.rpc('unsearched_questions')
    if (error) console.error('[autopilot] search:', error.message)
    if (!data?.length) return true
    // All of them count as searched from now on, so none may be left out.
    for (const { id, message_text } of data as Item[]) {
      const began = performance.now()
      if (alarmIn(message_text) === 'danger') cries.add(id)
      await pause(2 * (performance.now() - began)) // leaves most of the time for everybody else's requests
    }
  } while (!cries.size && performance.now() < end)
  return false
}

/** Never throws, so that one failed answer doesn't hold up the others. */
async function processItem(call: Call, item: Searched, readLibrary: ReadLibrary): Promise<void> {
  try {
    if (item.state === 'reply') await reply(call, item, readLibrary)
    else await leave(call, item, await noticeWithoutReply(call, item, readLibrary))
  } catch (error) {
    console.error(`[autopilot] item ${item.id}:`, error)
    await release(call, item).catch((error) => console.error(`[autopilot] item ${item.id}:`, error))
  }
}

async function reply(call: Call, item: Searched, readLibrary: ReadLibrary): Promise<void> {
  const question = item.message_text
  const trainee = await readTrainee(call.sb, item.client_email)
  const coach = await read(call.sb.from('coaches').select('name').eq('email', item.coach_email).maybeOne())
  const { alarm, ...judged } = await judge(call, item, readLibrary)
  const answer =
    alarm || asksWhoWrites(question) || holdsFile(question)
      ? { text: LEFT_TO_COACH, ...judged }
      : await askAi(call, await aiRequest(call, item, readLibrary))
  const written = withoutMarks(answer.text).trim()
  const { notice: found, isSent } = readAnswer(written, coach?.name ?? null)
  const notice = alarm ? noticeOf[alarm] : found
  const text = [
    isSent && written,
    notice && escalationReply(coachOrOwner(trainee).to),
    notice === 'urgent_question' && EMERGENCY_NUMBERS,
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
      p_text: item.part,
    }),
  )
  // The coach answered first, or the trainee is no longer theirs: then somebody else must hear of a cry for help.
  if (log === null) return leave(call, item, notice === 'urgent_question' ? notice : null)
  if (await sendPush(call, item.coach_email, item, item.is_told ? 'question' : notice, text))
    await call.sb.from('autopilot_logs').update({ whatsapp_sent: true }).eq('id', log)
}

const noticeOf = { danger: 'urgent_question', concern: 'concern' } as const

/**
 * Returns how urgent a question is, and the tokens that it took to find out. A message about a bill or a doctor may hide a cry
 * for help that the phrases miss. So the AI is asked too, but only its mark counts. Without an answer it is danger.
 */
async function judge(call: Call, item: Searched, readLibrary: ReadLibrary) {
  const { alarm } = item
  if (alarm !== 'concern') return { alarm, inputTokens: 5, outputTokens: 5 }
  const request = await aiRequest(call, item, readLibrary)
  const none = { text: '', inputTokens: 5, outputTokens: 5 }
  const tooLate = pause(SOON, none, { ref: false })
  const { text, ...tokens } = await Promise.race([askAi(call, request).catch(() => none), tooLate])
  return { alarm: marksDanger(text.trim()) ? 'danger' : alarm, ...tokens } as const
}

const aiRequest = async ({ sb }: Call, item: Searched, readLibrary: ReadLibrary) =>
  ({
    model: CLAUDE_MODEL,
    max_tokens: MAX_TOKENS,
    ...(await requestFor(sb, item, await readTrainee(sb, item.client_email), readLibrary)),
  }) as const

/** A late question still needs an answer. For one that is over, only cries for help count. */
async function noticeWithoutReply(
  call: Call,
  item: Searched,
  readLibrary: ReadLibrary,
): Promise<Notice | null> {
  const { alarm } = await judge(call, item, readLibrary)
  if (item.state === 'late') return alarm ? noticeOf[alarm] : 'question'
  return alarm === 'danger' ? 'urgent_question' : null
}

/** Closes an item without an answer. The notice goes to the trainee's present coach. */
async function leave(call: Call, item: Searched, notice: Notice | null): Promise<void> {
  const told = await read(
    call.sb.rpc('leave_reply', {
      p_item: item.id,
      p_notice: notice,
      p_text: item.part,
    }),
  )
  if (told) await sendPush(call, told, item, notice)
}

/** Returns the item to the queue for the next run. After five minutes of failures, the coach is alarmed. */
async function release(call: Call, item: Searched): Promise<void> {
  const told = await read(call.sb.rpc('release_reply', { p_item: item.id, p_text: item.part }))
  if (told) await sendPush(call, told, item, 'urgent_question')
}

const TITLES: Record<Notice, string> = {
  urgent_question: '🚨 דחוף',
  concern: '⚠️ חשוב',
  question: '✈️ טייס אוטומטי',
}

/** Returns whether the phone received the notice. Never throws, because the trainee has already been answered. */
async function sendPush(
  call: Call,
  to: string,
  { client_email: email, part }: Searched,
  notice: Notice | null,
  reply?: string,
): Promise<boolean> {
  try {
    const row = await read(call.sb.from('clients').select('name').eq('email', email).maybeOne())
    const name = traineeName({ email, name: row?.name ?? null })
    const preview = [part, ...(reply ? [reply] : [])].map((text) => startOf(text, 60))
    const title = `${TITLES[notice ?? 'question']} — ${name}`
    return (
      (await pushNotice(call, [to], { title, body: startOf(`${name}: ${preview.join(' → ')}`, 100) })) > 0
    )
  } catch {
    return false
  }
}
