/*
 * Tests how chat messages about meetings are recognised, split into the parts of a card, and
 * converted to the reader's clock. The results depend on the time zone and on today's date, so a
 * test sets both before it parses, and a hook restores them afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { israelLabel } from './meeting.ts'
import { isMeetingMessage, meetingIn, textOf } from './notice.ts'

/**
 * The year of a meeting is derived from `created_at`. The earliest possible day is 2026-12-30, one
 * before the message, so "01.01" becomes 2027-01-01.
 */
const message = (content: string) => ({ content, created_at: '2026-12-31T09:00:00Z' })
const at = (content: string) => meetingIn(message(content))

const zone = process.env.TZ
afterEach(() => {
  vi.useRealTimers()
  process.env.TZ = zone
})

test('a chat message about a meeting is split into its date, place and further text', () => {
  process.env.TZ = 'Asia/Jerusalem'
  vi.useFakeTimers({ now: new Date('2026-12-31T10:00:00Z') })
  expect(
    at(
      '📅 קבעתי לנו פגישה:\n01.01 · 18:30 שעון ישראל (וידאו, 30 דק׳) — ניתוח\nקישור לשיחה: meet.example/a:b\n\nהיא תופיע לך',
    ),
  ).toEqual({
    title: '📅 קבעתי לנו פגישה:',
    day: '2027-01-01',
    when: 'מחר · 18:30',
    details: '(וידאו, 30 דק׳) — ניתוח',
    place: { label: 'קישור לשיחה', value: 'meet.example/a:b', link: 'https://meet.example/a:b' },
    more: 'היא תופיע לך',
  })
})

test.each([
  ['Asia/Jerusalem', '2026-12-31', 'מחר · 02:30', '01.01 · 02:30'],
  ['Asia/Jerusalem', '2027-01-01', 'היום · 02:30', '01.01 · 02:30'],
  ['America/New_York', '2026-12-31', 'היום · 19:30', '31.12 · 19:30'],
  ['America/New_York', '2027-01-02', 'יום ה׳, 31.12 · 19:30', '31.12 · 19:30'],
])(
  'in %s on %s, a message names the meeting’s time by the reader’s own clock',
  (reader, today, when, date) => {
    // 00:30 UTC is 02:30 in Israel, but 19:30 on the previous day in New York.
    const meeting = israelLabel({ starts_at: '2027-01-01T00:30:00Z' })
    expect(meeting).toBe('01.01 · 02:30 שעון ישראל')
    process.env.TZ = reader
    // At 17:00 UTC both zones have the same date, so `today` holds for either reader.
    vi.useFakeTimers({ now: new Date(`${today}T17:00:00Z`) })
    expect(at(`📅 הפגישה שלנו עודכנה:\n${meeting} (שיחה, 15 דק׳)`)?.when).toBe(when)
    expect(textOf(message(`📅 הפגישה שלנו עודכנה:\n${meeting} (שיחה)`))).toBe(
      `📅 הפגישה שלנו עודכנה:\n${date} (שיחה)`,
    )
    expect(textOf(message(`❌ הפגישה שלנו ב-${meeting} בוטלה.`))).toBe(`❌ הפגישה שלנו ב-${date} בוטלה.`)
  },
)

// The first text has no title line, the second is a cancellation, and the third has the form of a
// card but no date.
test('a message that only resembles a meeting stays an ordinary message', () => {
  for (const text of [
    '📅 01.01 · 18:30 שעון ישראל',
    '❌ הפגישה שלנו ב-01.01 · 18:30 שעון ישראל בוטלה.',
    '📅 נתראה:\nבקרוב · 18:30 שעון ישראל (אולי)',
  ])
    expect(at(text)).toBeNull()
  expect(textOf(message('נדבר 01.01 · 18:30 שעון ישראל'))).toBe('נדבר 01.01 · 18:30 שעון ישראל')
})

test('messages about new, changed and cancelled meetings are recognised', () => {
  for (const text of [
    '📅 קבעתי לנו פגישה:\nמחר',
    '📅 הפגישה שלנו עודכנה:\nמחר',
    '📅 פרטי הפגישה עודכנו:\nמחר',
    '❌ הפגישה שלנו ב-01.01 · 18:30 שעון ישראל בוטלה.',
  ])
    expect(isMeetingMessage(text)).toBe(true)
  expect(isMeetingMessage('איזה יום נוח לך לפגישה?')).toBe(false)
  expect(isMeetingMessage(null)).toBe(false)
})
