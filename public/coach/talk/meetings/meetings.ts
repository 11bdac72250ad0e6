/** A trainee's meetings with their coach or a deputy, and the chat messages about them. */
import { sb } from '../../../backend.ts'
import { whenOnline } from '../../../device/connection.ts'
import { refusal } from '../../../rows/answers.ts'
import { requestKeyFor } from '../../../rows/once.ts'
import { reading } from '../../../rows/reading.ts'
import { untilAnswered } from '../../../rows/until-answered.ts'
import { endOf, kindOf, type Meeting, whenLabel } from '../../../shared/meetings/meeting.ts'
import { ask } from '../../../ui/ask.ts'
import { dayMonth, time } from '../../../ui/dates.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { writeToTrainee } from '../chat/write.ts'

/** All meetings of a trainee, earliest first. */
export const meetings = reading(({ email }: Card) =>
  sb.from('coach_meetings').select().eq('client_email', email).order('starts_at'),
)

/** Whether the meeting is still to come or going on: not held, not cancelled, and its time hasn't passed. */
export const isAhead = (meeting: Meeting, now = Date.now()): boolean =>
  meeting.status === 'scheduled' && endOf(meeting) > now

/** Describes a meeting for the chat with the trainee. */
export function describe(meeting: Meeting): string {
  const { name, place } = kindOf(meeting)
  const topic = meeting.topic ? ` — ${meeting.topic}` : ''
  const where = meeting.location ? `\n${place}: ${meeting.location}` : ''
  return `${whenLabel(meeting)} (${name}, ${meeting.duration_min} דק׳)${topic}${where}`
}

export async function cancel(card: Card, meeting: Meeting): Promise<void> {
  if (
    !(await ask(`לבטל את הפגישה ב-${whenLabel(meeting)}?`, {
      yes: 'בטל את הפגישה',
      no: 'השאר',
      danger: true,
    }))
  )
    return
  const cancelled = await setStatus(card, meeting, 'cancelled', 'הביטול נכשל')
  if (cancelled) return tellCancelled(card, cancelled)
  if (!meetings.lastFailure(card)) return
  // Nobody knows yet whether it was cancelled. If it was, the trainee must still be told.
  whenOnline(async () => {
    const { data } = await untilAnswered(() =>
      sb.from('coach_meetings').select().eq('id', meeting.id).eq('status', 'cancelled').maybeOne(),
    )
    if (data) tellCancelled(card, data)
  })
}

/** Tells the trainee, as soon as there is a connection, and the coach. Safe to repeat: the trainee gets one message. */
function tellCancelled({ email }: Card, { id, starts_at }: Meeting): void {
  const entry = requestKeyFor(`meeting ${id} cancelled`)
  // A date, because the trainee may read "tomorrow" a day later.
  const when = `${dayMonth(starts_at)} · ${time(starts_at)}`
  void untilAnswered(() => writeToTrainee(email, `❌ הפגישה שלנו ב-${when} בוטלה.`, entry))
  toast('הפגישה בוטלה')
}

export const done = (card: Card, meeting: Meeting): Promise<unknown> =>
  setStatus(card, meeting, 'done', 'העדכון נכשל')

/** The error when another device has just cancelled the meeting or marked it as done. */
export const GONE = 'הפגישה כבר בוטלה או בוצעה'

/**
 * Changes the status of a meeting that is still scheduled. If it has the new status already, that is a success too: the
 * answer to this or an earlier press may have got lost. Returns the stored meeting, because another device may have moved
 * it.
 */
async function setStatus(
  card: Card,
  { id }: Meeting,
  status: string,
  failed: string,
): Promise<Meeting | null> {
  const change = sb.from('coach_meetings').update({ status }).eq('id', id).eq('status', 'scheduled')
  const answer = await change.returning()
  const why = refusal(answer, GONE)
  if (why === null) {
    const stored = answer.data![0]!
    meetings.change(card, (rows) => rows.map((row) => (row.id === id ? stored : row)))
    return stored
  }
  const rows = await meetings.load(card)
  const alreadySet = rows?.find((row) => row.id === id && row.status === status)
  if (alreadySet) return alreadySet
  toast(`${failed}: ${why}`, 'err')
  return null
}
