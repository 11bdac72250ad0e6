/**
 * Recognises chat messages that announce a new or changed meeting, so that the chat can show them as a card. They are
 * stored as plain text, which older apps and push notifications can show too. Text in any other form stays a message.
 */
import { addDays, dayOf } from '../../../domain/calendar.ts'
import { dayLabel, linkOf } from './meeting.ts'

export interface MeetingNotice {
  title: string
  /** YYYY-MM-DD. Use only day and month: the year is unknown unless the text says "today" or "tomorrow". */
  day: string
  /** "מחר · 18:30", as seen from today. */
  when: string
  /** "(וידאו, 30 דק׳) — ניתוח התקדמות" */
  details: string
  place: { label: string; value: string; link?: string } | null
  more?: string
}

const FORM = /^(📅 [^\n]+:)\n([^\n(]+ · \d\d:\d\d) (\([^\n]+)(?:\n([^\n:]+): ([^\n]+))?(?:\n\n([\s\S]+))?$/u

/** Whether a message is about a new, changed or cancelled meeting. Cancellations aren't shown as a card. */
export const isMeetingMessage = (content: string | null): boolean =>
  /^(📅|❌) [^\n]*פגישה/u.test(content ?? '')

export function meetingIn({ content, created_at }: { content: string | null; created_at: string }) {
  const [, title, when, details, label, value, more] = content?.match(FORM) ?? []
  const day = when && dayIn(when, dayOf(new Date(created_at)))
  if (!day) return null
  const place = label && value ? { label, value, link: linkOf(value) } : null
  return { title, when: seenToday(when, day), details, day, place, more } as MeetingNotice
}

/** Replaces the "today" or "tomorrow" of the day on which the message was written. */
const seenToday = (when: string, day: string): string =>
  when.replace(/^(היום|מחר)(?= ·)/u, () => dayLabel(`${day}T12:00:00`))

/** Returns the date of the meeting. "היום" and "מחר" count from the day on which the message was written. */
function dayIn(when: string, written: string): string | null {
  if (when.startsWith('היום')) return written
  if (when.startsWith('מחר')) return addDays(written, 1)
  const [, day, month] = when.match(/(\d\d)\.(\d\d) ·/) ?? []
  return day ? `2024-${month}-${day}` : null // a leap year, so that 29.02 is valid
}
