/**
 * Recognises chat messages that announce a new or changed meeting, so that the chat can show them as a card. They are
 * stored as plain text, which older apps and push notifications can show too. Text in any other form stays a message.
 */
import { addDays, dayOf } from '../../../domain/calendar.ts'
import { studioDay, studioMoment } from '../../../domain/studio/week.ts'
import { dayMonth, time } from '../../ui/dates.ts'
import { linkOf, whenLabel } from './meeting.ts'

export interface MeetingNotice {
  title: string
  /** YYYY-MM-DD, by the reader's clock like `when`. */
  day: string
  /** "מחר · 18:30", as seen from today. */
  when: string
  /** "(וידאו, 30 דק׳) — ניתוח התקדמות" */
  details: string
  place: { label: string; value: string; link?: string } | null
  more?: string
}

interface Message {
  content: string | null
  created_at: string
}

const MOMENT = /(\d\d)\.(\d\d) · (\d\d:\d\d) שעון ישראל/u
const FORM = /^(📅 [^\n]+:)\n([^\n(]+ שעון ישראל) (\([^\n]+)(?:\n([^\n:]+): ([^\n]+))?(?:\n\n([\s\S]+))?$/u

/** Whether a message is about a new, changed or cancelled meeting. Cancellations aren't shown as a card. */
export const isMeetingMessage = (content: string | null): boolean =>
  /^(📅|❌) [^\n]*פגישה/u.test(content ?? '')

export function meetingIn(message: Message): MeetingNotice | null {
  const [, title, when, details, label, value, more] = message.content?.match(FORM) ?? []
  const moment = when && momentIn(when, message)
  if (!moment) return null
  const place = label && value ? { label, value, link: linkOf(value) } : null
  const starts_at = moment.toISOString()
  return { title, when: whenLabel({ starts_at }), details, day: dayOf(moment), place, more } as MeetingNotice
}

/** Returns the text of a message. If it is about a meeting, its time is converted to the reader's clock. */
export function textOf(message: Message): string {
  const { content } = message
  if (!content || !isMeetingMessage(content)) return content ?? ''
  return content.replace(MOMENT, (text) => {
    const moment = momentIn(text, message)
    return moment ? `${dayMonth(moment)} · ${time(moment)}` : text
  })
}

/** Returns the moment that a text names in Israel's time. Its year isn't written: the meeting was still to come. */
function momentIn(text: string, { created_at }: Message): Date | null {
  const [, day, month, hour] = text.match(MOMENT) ?? []
  if (!day) return null
  // A long meeting can be moved or cancelled after midnight.
  const earliest = addDays(studioDay(created_at), -1)
  const year = Number(earliest.slice(0, 4))
  const date = [year, year + 1].map((year) => `${year}-${month}-${day}`).find((date) => date >= earliest)
  const moment = studioMoment(date!, hour)
  return Number.isNaN(moment.getTime()) ? null : moment
}
