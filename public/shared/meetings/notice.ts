/**
 * A meeting that was set or changed, as it is told in a chat. There it is a plain text, which old apps and notices can
 * show as well; what has another form is an ordinary line.
 */
import { addDays, dayOf } from '../../../domain/calendar.ts'
import { isLink } from './meeting.ts'

export interface MeetingNotice {
  title: string
  /** Of a meeting on another day than this or the next its year is not told: only day and month count. */
  day: string
  /** "מחר · 18:30" */
  when: string
  /** "(וידאו, 30 דק׳) — ניתוח התקדמות" */
  details: string
  place: { label: string; value: string; isLink: boolean } | null
  more?: string
}

const FORM = /^(📅 [^\n]+:)\n([^\n(]+ · \d\d:\d\d) (\([^\n]+)(?:\n([^\n:]+): ([^\n]+))?(?:\n\n([\s\S]+))?$/u

/** Also of a cancelled one, which is an ordinary line. */
export const tellsOfMeeting = (content: string | null): boolean => /^(📅|❌) [^\n]*פגישה/u.test(content ?? '')

export function meetingIn({ content, created_at }: { content: string | null; created_at: string }) {
  const [, title, when, details, label, value, more] = content?.match(FORM) ?? []
  const day = when && dayIn(when, dayOf(new Date(created_at)))
  if (!day) return null
  const place = label && value ? { label, value, isLink: isLink(value) } : null
  return { title, when, details, day, place, more } as MeetingNotice
}

/** "היום" and "מחר" are those of the day on which it was written. */
function dayIn(when: string, written: string): string | null {
  if (when.startsWith('היום')) return written
  if (when.startsWith('מחר')) return addDays(written, 1)
  const [, day, month] = when.match(/(\d\d)\.(\d\d) ·/) ?? []
  return day ? `2024-${month}-${day}` : null // a year that has every day
}
