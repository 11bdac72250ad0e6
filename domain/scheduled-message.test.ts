/*
 * Pins down when a scheduled message falls due and when it counts as late, by calling `dueNow` at
 * fixed moments on 10 March 2026. The first table leaves out the last argument, so no earlier try
 * is known; the second passes the day last tried, which allows a longer wait after midnight.
 */
import { expect, test } from 'vitest'
import { dueNow } from './scheduled-message.ts'

const once = { recurring: false, scheduled_time: null, time_of_day: null, sent: false, last_sent_date: null }
const daily = { ...once, recurring: true, scheduled_time: '2026-03-01T05:00:00Z', time_of_day: '08:00' }
/**
 * Two minutes before midnight, so at 00:03 the message is 5 minutes old, within the 10 allowed
 * overnight, and at 00:09 it is 11.
 */
const late = { ...daily, time_of_day: '23:58' }
/**
 * Has no zone suffix, so it is parsed as local time, just as `dueNow` parses a daily message's
 * planned time.
 */
const at = (time: string) => new Date(`2026-03-10T${time}`)

test.each([
  ['once, before its time', { ...once, scheduled_time: at('10:00:01').toISOString() }, '10:00', null],
  ['once, at its time', { ...once, scheduled_time: at('10:00').toISOString() }, '10:00', '2026-03-10'],
  [
    'once, missed two hours ago',
    { ...once, scheduled_time: at('08:00').toISOString() },
    '10:00',
    '2026-03-10',
  ],
  [
    'once, missed a week ago',
    { ...once, scheduled_time: '2026-03-03T10:00:00+00:00' },
    '10:00',
    '2026-03-10, late',
  ],
  ['once, already sent', { ...once, scheduled_time: '2026-03-03T10:00:00Z', sent: true }, '10:00', null],
  ['daily, before its time', { ...daily, last_sent_date: '2026-03-09' }, '07:59', null],
  ['daily, at its time', { ...daily, last_sent_date: '2026-03-09' }, '08:00', '2026-03-10'],
  ['daily, when the panel opens late', daily, '10:00', '2026-03-10'],
  ['daily, when the panel opens in the evening', daily, '21:00', '2026-03-10, late'],
  ['daily, saved after its time', { ...daily, scheduled_time: at('08:01').toISOString() }, '08:02', null],
  ['daily, already sent today', { ...daily, last_sent_date: '2026-03-10' }, '21:00', null],
  ['daily, just after midnight', { ...daily, last_sent_date: '2026-03-09' }, '00:05', null],
  ['daily, late in the evening', { ...late, last_sent_date: '2026-03-08' }, '00:03', '2026-03-09'],
  ['daily, late in the evening, already sent', { ...late, last_sent_date: '2026-03-09' }, '00:03', null],
  ['daily, late in the evening, long after midnight', late, '00:09', null],
  ['daily, created after midnight', { ...late, scheduled_time: at('00:01').toISOString() }, '00:03', null],
  ['daily, without a time', { ...daily, time_of_day: null }, '21:00', null],
])('%s', (_, message, now, day) => {
  const due = dueNow(message, at(now))
  expect(due && due.day + (due.isLate ? ', late' : '')).toBe(day)
})

// A try on the same evening extends the limit to 120 minutes: 01:58 is exactly that, 01:59 is one
// more. Otherwise 10 minutes apply, and 00:30 is 32 after.
test.each([
  ['two hours after its time', '01:58', '2026-03-09', '2026-03-09'],
  ['later', '01:59', '2026-03-09', undefined],
  ['if it was last tried on another evening', '00:30', '2026-03-08', undefined],
])("yesterday's daily message that didn't reach everybody: %s", (_, now, tried, day) => {
  expect(dueNow(late, at(now), tried)?.day).toBe(day)
})
