/** Downloads a meeting as a calendar file, because browsers can't write to a calendar. */
import { endOf, kindOf, linkOf, type Meeting, startOf } from '../../../shared/meetings/meeting.ts'
import { saveFile } from '../../../ui/save-file.ts'
import { coachOrOwner } from '../../coach.ts'

export function downloadIcs(meeting: Meeting): void {
  const file = new Blob([icsOf(meeting, location.hostname, Date.now())], {
    type: 'text/calendar;charset=utf-8',
  })
  saveFile(file, 'zorvane-meeting.ics')
}

export function icsOf(meeting: Meeting, domain: string, now: number): string {
  const { id, kind, location: place, topic } = meeting
  const link = kind === 'video' ? linkOf(place) : undefined
  const title = text(`פגישה עם ${coachOrOwner().the} · ${kindOf(meeting).name}`)
  const alarm = (before: string) => [
    'BEGIN:VALARM',
    `TRIGGER:-${before}`,
    'ACTION:DISPLAY',
    `DESCRIPTION:${title}`,
    'END:VALARM',
  ]
  return [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Zorvane//HE',
    'CALSCALE:GREGORIAN',
    'METHOD:PUBLISH',
    'BEGIN:VEVENT',
    `UID:zv-meet-${id}@${domain}`,
    `DTSTAMP:${utc(now)}`,
    `DTSTART:${utc(startOf(meeting))}`,
    `DTEND:${utc(endOf(meeting))}`,
    `SUMMARY:${title}`,
    ...(place ? [`LOCATION:${text(kind === 'phone' ? `טלפון: ${place}` : place)}`] : []),
    `DESCRIPTION:${text([topic, 'נקבע ב-Zorvane'].filter(Boolean).join('\n'))}`,
    ...(link ? [`URL:${link}`] : []),
    ...alarm('P1D'),
    ...alarm('PT1H'),
    'END:VEVENT',
    'END:VCALENDAR',
  ].join('\r\n')
}

/** For example 20261225T183000Z. */
const utc = (moment: number): string => new Date(moment).toISOString().replace(/[-:]|\.\d+/g, '')

/** Escapes a text. After a lone carriage return, the rest would be read as another property of the event. */
const text = (value: string): string => value.replace(/[\\,;]/g, '\\$&').replace(/\r\n?|\n/g, '\\n')
