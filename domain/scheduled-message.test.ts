import { expect, test } from 'vitest'
import { isDue } from './scheduled-message.ts'

const once = { recurring: false, scheduled_time: null, time_of_day: null, sent: false, last_sent_date: null }
const daily = { ...once, recurring: true, scheduled_time: '2026-03-01T05:00:00Z', time_of_day: '08:00' }
const at = (time: string) => new Date(`2026-03-10T${time}`)

test.each([
  ['once, before its time', { ...once, scheduled_time: at('10:00:01').toISOString() }, '10:00', false],
  ['once, at its time', { ...once, scheduled_time: at('10:00').toISOString() }, '10:00', true],
  ['once, missed a week ago', { ...once, scheduled_time: '2026-03-03T10:00:00+00:00' }, '10:00', true],
  ['once, and it went out', { ...once, scheduled_time: '2026-03-03T10:00:00Z', sent: true }, '10:00', false],
  ['daily, before its time', { ...daily, last_sent_date: '2026-03-09' }, '07:59', false],
  ['daily, at its time', { ...daily, last_sent_date: '2026-03-09' }, '08:00', true],
  ['daily, when the panel opens late', daily, '21:00', true],
  ['daily, and it went out today', { ...daily, last_sent_date: '2026-03-10' }, '21:00', false],
  ['daily, just after midnight', { ...daily, last_sent_date: '2026-03-09' }, '00:05', false],
  ['daily, without a time', { ...daily, time_of_day: null }, '21:00', false],
])('%s', (_, message, now, due) => {
  expect(isDue(message, at(now))).toBe(due)
})
