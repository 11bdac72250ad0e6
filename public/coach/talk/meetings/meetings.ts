/** A trainee's meetings with their coach or a deputy, and the chat messages about them. */
import type { Change } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { isUnanswered, succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { reading } from '../../../rows/reading.ts'
import { endOf, israelLabel, kindOf, type Meeting, whenLabel } from '../../../shared/meetings/meeting.ts'
import { ask } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { noticeTo } from '../../write-to-trainee.ts'

/** All meetings of a trainee, earliest first. */
export const meetings = reading(({ email }: Card) =>
  sb.from('coach_meetings').select().eq('client_email', email).order('starts_at'),
)

/** Whether the meeting is still to come or going on: not held, not cancelled, and its time hasn't passed. */
export const isAhead = (meeting: Meeting): boolean =>
  meeting.status === 'scheduled' && endOf(meeting) > Date.now()

export type Described = Pick<Meeting, 'starts_at' | 'duration_min' | 'kind' | 'location' | 'topic'>

/** Describes a meeting for the chat with the trainee. */
export function describe(meeting: Described): string {
  const { name, place } = kindOf(meeting)
  const topic = meeting.topic ? ` — ${meeting.topic}` : ''
  const where = meeting.location ? `\n${place}: ${meeting.location}` : ''
  return `${israelLabel(meeting)} (${name}, ${meeting.duration_min} דק׳)${topic}${where}`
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
  const told = noticeTo(card.email, `❌ הפגישה שלנו ב-${israelLabel(meeting)} בוטלה.`)
  if (await setStatus(card, meeting, 'cancelled', 'הביטול נכשל', told)) toast('הפגישה בוטלה')
}

export const done = (card: Card, meeting: Meeting): Promise<unknown> =>
  setStatus(card, meeting, 'done', 'העדכון נכשל')

/** The error when another device has just moved or cancelled the meeting or marked it as done. */
export const GONE = 'הפגישה השתנתה בינתיים. בדוק אותה ונסה שוב'

/** Changes the status of a scheduled meeting, together with `more`. Returns whether it was stored. */
async function setStatus(
  card: Card,
  { id, starts_at }: Meeting,
  status: string,
  failed: string,
  ...more: Change[]
): Promise<boolean> {
  const change = sb.from('coach_meetings').update({ status }).eq('id', id).eq('status', 'scheduled')
  const answer = await once([change.eq('starts_at', starts_at), ...more])
  const isStored = succeeded(answer, GONE, failed)
  if (isStored) meetings.change(card, (rows) => rows.map((row) => (row.id === id ? { ...row, status } : row)))
  else if (!isUnanswered(answer)) void meetings.load(card)
  return isStored
}
