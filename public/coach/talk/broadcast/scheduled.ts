/**
 * Messages to all that wait for their time. No server sends them: an open panel does, at its start, every few minutes,
 * and when the coach looks at them. Each goes out once, however many panels are open.
 */
import type { Tables } from '../../../../backend/client/client.ts'
import { dueDay } from '../../../../domain/scheduled-message.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { settings } from '../../../settings.ts'
import { everybody } from '../../list/trainees/trainees.ts'
import { panel } from '../../state.ts'
import { pushToAll } from '../group/members.ts'

export type Scheduled = Tables['scheduled_messages']['row']

/** They are the panel's own, whatever is open in it. */
export const mine = {}

export const scheduled = reading((_mine: object) =>
  sb.from('scheduled_messages').select().eq('coach_email', panel.coachEmail).order('scheduled_time'),
)

/** Reads them, and sends what is due. */
export async function loadScheduledMessages(): Promise<void> {
  await sendDue((await scheduled.load(mine)) ?? [])
}

const OFTEN = 5 * 60_000

/** Once a page, when the list of trainees is there. */
export function watchScheduled(): void {
  void loadScheduledMessages()
  setInterval(loadScheduledMessages, OFTEN)
}

/** The title of notices to all trainees. The platform's owner also writes to people whom nobody coaches. */
export const senderTitle = (): string =>
  panel.coachEmail === settings.adminEmail
    ? panel.coachName || 'מנהל המערכת'
    : `המאמן ${panel.coachName}`.trim()

async function sendDue(messages: readonly Scheduled[]): Promise<void> {
  const due = messages.flatMap((message) => {
    const day = dueDay(message)
    return day ? [{ message, day }] : []
  })
  if (!due.length || !(await knowsEverybody())) return
  for (const { message, day } of due) {
    const { data } = await claim(message, day)
    if (!data?.length) {
      await scheduled.load(mine) // another panel was quicker, and this one shows it
      continue
    }
    show(data[0]!)
    const sent = await pushToAll(senderTitle(), message.message ?? '', () => panel.clients)
    if (sent === 'forbidden') show((await giveBack(message)).data?.[0])
  }
}

/** A list that was not read, or lacks those whom a senior shows him, would mark as sent what nobody heard. */
export const knowsEverybody = async (): Promise<boolean> => !(await everybody()).error

/** The row comes back to one panel alone. `day`: whose message it is. */
const claim = ({ id, recurring }: Scheduled, day: string) => {
  const rows = sb.from('scheduled_messages')
  const own = recurring
    ? rows
        .update({ last_sent_date: day })
        .eq('id', id)
        .any(['last_sent_date', 'is', null], ['last_sent_date', 'neq', day])
    : rows.update({ sent: true }).eq('id', id).eq('sent', false)
  return own.returning()
}

/** The server refused to ring anybody: the next look tries again. */
const giveBack = ({ id, sent, last_sent_date }: Scheduled) =>
  sb.from('scheduled_messages').update({ sent, last_sent_date }).eq('id', id).returning()

const show = (message?: Scheduled): void => {
  if (message) scheduled.change(mine, (rows) => rows.map((row) => (row.id === message.id ? message : row)))
}
