import { afterEach, expect, test, vi } from 'vitest'
import { isMeetingMessage, meetingIn } from './notice.ts'

const at = (content: string) => meetingIn({ content, created_at: '2026-12-31T09:00:00Z' })

afterEach(() => void vi.useRealTimers())

test('a chat message about a meeting is split into its date, place and further text', () => {
  vi.useFakeTimers({ now: new Date('2026-12-31T10:00:00Z') })
  expect(
    at(
      '📅 קבעתי לנו פגישה:\nמחר · 18:30 (וידאו, 30 דק׳) — ניתוח\nקישור לשיחה: meet.example/a:b\n\nהיא תופיע לך',
    ),
  ).toEqual({
    title: '📅 קבעתי לנו פגישה:',
    day: '2027-01-01',
    when: 'מחר · 18:30',
    details: '(וידאו, 30 דק׳) — ניתוח',
    place: { label: 'קישור לשיחה', value: 'meet.example/a:b', link: 'https://meet.example/a:b' },
    more: 'היא תופיע לך',
  })
  expect(at('📅 הפגישה שלנו עודכנה:\nיום ב׳, 29.02 · 08:00 (שיחה, 15 דק׳)')).toMatchObject({
    day: '2024-02-29',
    place: null,
  })
})

test('a meeting announced for tomorrow is today’s the next day, and has a date once it is over', () => {
  const whenReadOn = (day: string) => {
    vi.useFakeTimers({ now: new Date(`${day}T10:00:00Z`) })
    return at('📅 קבעתי לנו פגישה:\nמחר · 18:30 (וידאו, 30 דק׳)')?.when
  }
  expect(['2026-12-31', '2027-01-01', '2027-01-02'].map(whenReadOn)).toEqual([
    'מחר · 18:30',
    'היום · 18:30',
    expect.stringMatching(/01\.01 · 18:30$/),
  ])
})

test('a message that only resembles a meeting stays an ordinary message', () => {
  for (const text of [
    '📅 מחר · 18:30',
    '❌ הפגישה שלנו ב-מחר · 18:30 בוטלה.',
    '📅 נתראה:\nבקרוב · 18:30 (אולי)',
  ])
    expect(at(text)).toBeNull()
})

test('messages about new, changed and cancelled meetings are recognised', () => {
  for (const text of [
    '📅 קבעתי לנו פגישה:\nמחר',
    '📅 הפגישה שלנו עודכנה:\nמחר',
    '📅 פרטי הפגישה עודכנו:\nמחר',
    '❌ הפגישה שלנו ב-מחר · 18:30 בוטלה.',
  ])
    expect(isMeetingMessage(text)).toBe(true)
  expect(isMeetingMessage('איזה יום נוח לך לפגישה?')).toBe(false)
  expect(isMeetingMessage(null)).toBe(false)
})
