/*
 * Checks how a meeting becomes a calendar file or a calendar event, and on which date the weekly
 * check-in begins. One sample meeting feeds the first two tests, with fields replaced as needed;
 * fixed clock values keep the results independent of the day of the run.
 */
import { expect, test, vi } from 'vitest'
import type { Meeting } from '../../../shared/meetings/meeting.ts'
import { checkinEvent, meetingEvent } from './calendar-event.ts'
import { icsOf } from './calendar-file.ts'

// Vitest hoists these mocks above the imports, so the real backend and settings never load.
vi.mock('../../../backend.ts', () => ({ sb: {} }))
vi.mock('../../../settings.ts', () => ({ settings: {} }))

/**
 * The location has outer spaces and a comma, and the topic a lone carriage return, to exercise
 * trimming and escaping.
 */
const meeting = {
  id: 7,
  starts_at: '2026-12-26T16:30:00+00:00',
  duration_min: 45,
  kind: 'video',
  location: ' https://meet.example/a,b ',
  topic: 'ניתוח, התקדמות;\rובדיקת גוף',
} as Meeting

test('a calendar file escapes commas and line breaks in Hebrew topics, and gives times in UTC', () => {
  const lines = icsOf(meeting, 'coaching.example', Date.UTC(2026, 11, 25, 9)).split('\r\n')
  expect(lines).toEqual(
    expect.arrayContaining([
      'UID:zv-meet-7@coaching.example',
      'DTSTAMP:20261225T090000Z',
      'DTSTART:20261226T163000Z',
      'DTEND:20261226T171500Z',
      'DESCRIPTION:ניתוח\\, התקדמות\\;\\nובדיקת גוף\\nנקבע ב-Zorvane',
      'URL:https://meet.example/a,b',
    ]),
  )
  expect(lines.filter((line) => line.startsWith('TRIGGER'))).toEqual(['TRIGGER:-P1D', 'TRIGGER:-PT1H'])
})

test('each kind of meeting has its location in the calendar', () => {
  const placeOf = (kind: string, location: string | null) => {
    const event = meetingEvent({ ...meeting, kind, location })
    return [event.location, event.url]
  }
  expect(placeOf('in_person', 'הרצל 48')).toEqual(['הרצל 48', undefined])
  expect(placeOf('in_person', null)).toEqual([undefined, undefined])
  expect(placeOf('phone', '050-1234567')).toEqual(['שיחת טלפון', undefined])
  expect(placeOf('video', 'וואטסאפ')).toEqual(['שיחת וידאו', undefined])
  expect(placeOf('video', 'https://meet.example')).toEqual(['שיחת וידאו', 'https://meet.example'])
})

// 25 December 2026 is a Friday, day 5. Day 0 gives (0 - 5 + 7) % 7 = 2 days later, the 27th.
test.each([
  [5, '2026-12-25'], // today, even if it is past nine
  [0, '2026-12-27'],
  [4, '2026-12-31'],
])('the weekly update of day %i begins on %s at nine', (checkin_day, date) => {
  const [event] = checkinEvent({ checkin_day }, new Date(2026, 11, 25, 23))
  // A date and time without a zone is read as local, like the event's own start, so this holds in
  // any time zone.
  expect(new Date(event!.start)).toEqual(new Date(`${date}T09:00`))
  expect(checkinEvent({ checkin_day: null })).toEqual([])
})
