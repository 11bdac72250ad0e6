/**
 * Sends scheduled messages to all trainees. No server does this, only an open coach panel: at its start, every few
 * minutes, and when the coach opens the list of messages. Each message is sent once, however many panels are open. One
 * that is hours late is sent only if the coach says so.
 */
import type { Tables } from '../../../../backend/client/client.ts'
import { type Due, dueNow } from '../../../../domain/scheduled-message.ts'
import { sb } from '../../../backend.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { reading } from '../../../rows/reading.ts'
import { settings } from '../../../settings.ts'
import { ask } from '../../../ui/ask.ts'
import { dateTime } from '../../../ui/dates.ts'
import { ownTrainees, panel, team } from '../../state.ts'
import { pushToAll } from '../group/members.ts'

export type Scheduled = Tables['scheduled_messages']['row']

export const scheduled = reading(({ coachEmail }: typeof panel) =>
  sb.from('scheduled_messages').select().eq('coach_email', coachEmail).order('scheduled_time'),
)

/** Loads the messages and sends those that are due. */
export async function loadScheduledMessages(): Promise<void> {
  await sendDue((await scheduled.load(panel)) ?? [])
}

/** How often an open panel checks for due messages, in ms. */
const INTERVAL = 5 * 60_000

/** Starts the regular checks. Call it once per page, when the list of trainees has loaded. */
export function watchScheduled(): void {
  void loadScheduledMessages()
  setInterval(loadScheduledMessages, INTERVAL)
}

/** Names the sender. The platform's owner isn't called a coach: they also write to people whom nobody coaches. */
export const senderTitle = (): string =>
  panel.coachEmail === settings.adminEmail
    ? panel.coachName || 'מנהל המערכת'
    : `המאמן ${panel.coachName}`.trim()

async function sendDue(messages: readonly Scheduled[]): Promise<void> {
  const due = messages.flatMap((message) => {
    const found = dueNow(message)
    return found ? [{ message, ...found }] : []
  })
  const onTime = due.filter(({ isLate }) => !isLate)
  if (onTime.length && (await canReachAllTrainees()))
    for (const { message, day } of onTime) await send(message, day)
  await askAboutLate(due.filter(({ isLate }) => isLate))
}

async function send(message: Scheduled, day: string): Promise<void> {
  const { data } = await claim(message, day)
  if (!data?.length) return void (await scheduled.load(panel)) // another panel was faster: show what it stored
  show(data[0]!)
  const isSent = await pushToAll(senderTitle(), message.message ?? '', () => panel.clients)
  if (!isSent) show((await giveBack(message)).data?.[0])
}

/** Sends a late message after all. */
export async function sendLate(message: Scheduled): Promise<void> {
  const due = dueNow(message)
  if (due && (await canReachAllTrainees())) await send(message, due.day)
}

let isAsking = false

/** Asks once on each device. After that, the message can be sent or deleted in the list. */
async function askAboutLate(late: readonly (Due & { message: Scheduled })[]): Promise<void> {
  if (isAsking) return
  isAsking = true
  try {
    for (const { message, day } of late) {
      const key = `ql_late_message_${message.id}`
      const asked = message.recurring ? day : 'once'
      if (remembered(key) === asked) continue
      const planned = message.recurring
        ? `להיום ב-${message.time_of_day}`
        : `ל-${dateTime(message.scheduled_time!)}`
      const question = `הודעה מתוזמנת לא נשלחה בזמן. לשלוח אותה עכשיו?
היא תוכננה ${planned}:
${message.message}`
      const isWanted = await ask(question, {
        yes: 'שלח עכשיו',
        no: 'אל תשלח',
        unexpected: true,
      })
      remember(key, asked)
      if (isWanted) await sendLate(message)
    }
  } finally {
    isAsking = false
  }
}

/**
 * Reloads the full list of trainees, including those shown by a senior coach: the panel may have been open for days.
 * Returns false if it can't be loaded. Don't send then: the message would count as sent, but miss some or all of them.
 */
export async function canReachAllTrainees(): Promise<boolean> {
  await Promise.all([ownTrainees.load(panel), team.load(panel)])
  // Doesn't use what `load` returns: that is also undefined if the panel has started a newer request.
  return [ownTrainees, team].every((list) => list.of(panel) && !list.lastFailure(panel))
}

/** Marks a message as sent before it is sent. If several panels try, only one gets the row back, and may send it. */
const claim = ({ id, recurring }: Scheduled, day: string) => {
  const rows = sb.from('scheduled_messages')
  const query = recurring
    ? rows
        .update({ last_sent_date: day })
        .eq('id', id)
        .any(['last_sent_date', 'is', null], ['last_sent_date', 'neq', day])
    : rows.update({ sent: true }).eq('id', id).eq('sent', false)
  return query.returning()
}

/** Undoes the claim after the server refused to notify anybody, so that the next check tries again. */
const giveBack = ({ id, sent, last_sent_date }: Scheduled) =>
  sb.from('scheduled_messages').update({ sent, last_sent_date }).eq('id', id).returning()

const show = (message?: Scheduled): void => {
  if (message) scheduled.change(panel, (rows) => rows.map((row) => (row.id === message.id ? message : row)))
}
