/**
 * Sends scheduled messages to all trainees. No server does this, only an open coach panel: at its start, every few
 * minutes, and when the coach opens the list of messages. Each message is sent once, however many panels are open. One that
 * doesn't reach everybody is tried again. After two hours it is sent only if the coach says so.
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
import { loadClients } from '../../trainees.ts'
import { groupMembers, reachable } from '../group/members.ts'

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
const senderTitle = (): string =>
  panel.coachEmail === settings.adminEmail
    ? panel.coachName || 'מנהל המערכת'
    : `המאמן ${panel.coachName}`.trim()

/** Where this device stores the day on which it last tried to send a daily message. */
const triedKey = ({ id }: Scheduled) => `ql_tried_message_${id}`

async function sendDue(messages: readonly Scheduled[]): Promise<void> {
  const due = messages.flatMap((message) => {
    const found = dueNow(message, new Date(), remembered(triedKey(message)))
    return found ? [{ message, ...found }] : []
  })
  const onTime = due.filter(({ isLate }) => !isLate)
  for (const { message, day } of onTime) if (message.recurring) remember(triedKey(message), day)
  if (onTime.length && (await canReachAllTrainees()))
    for (const { message, day } of onTime) await send(message, day)
  await askAboutLate(due.filter(({ isLate }) => isLate))
}

/**
 * Sends a message to everybody who doesn't have it yet. The server notes whom it has reached, and counts the message as sent
 * once that is everybody: the push service may be down, or this panel's line. Returns whether it is.
 */
export async function send(message: Scheduled, day: string): Promise<boolean> {
  const ask = () => {
    const everybody = message.is_posted ? groupMembers() : panel.clients
    const notice = { to: reachable(everybody), title: senderTitle(), body: message.message }
    return sb.call('push-notify', { ...notice, message: message.id, day })
  }
  let answer = await ask()
  if (answer.error?.status === 403) {
    await loadClients() // somebody has left the coach since the list loaded
    answer = await ask()
  }
  await scheduled.load(panel)
  return (answer.data as { left?: number | null } | null)?.left === 0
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
      const isWanted = await ask(lateQuestion(message), {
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

function lateQuestion({
  message,
  recurring,
  time_of_day,
  scheduled_time,
  is_posted,
  reached,
}: Scheduled): string {
  const what = is_posted ? 'ההתראה על הודעה בקבוצה' : 'הודעה מתוזמנת'
  const when = recurring
    ? `היא תוכננה להיום ב-${time_of_day}`
    : `היא ${is_posted ? 'נכתבה ב' : 'תוכננה ל'}-${dateTime(scheduled_time!)}`
  const question = reached
    ? `${what} לא הגיעה לכולם. לשלוח אותה עכשיו למי שלא קיבל?`
    : `${what} לא נשלחה בזמן. לשלוח אותה עכשיו?`
  return `${question}\n${when}:\n${message}`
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
