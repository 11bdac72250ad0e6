import { describe, expect, test } from 'vitest'
import { byClientName, matching } from '../../../shared/profile/order.ts'
import { countUnread } from './unread-count.ts'

const person = (name: string | null, email = 'a@example.test') => ({ name, email })

test('names sort in natural order, and people without a name come last, by email address', () => {
  const people = [
    person(null, 'b@example.test'),
    person('אורי 10'),
    person('  ', 'a@example.test'),
    person('תמר'),
    person(' אורי 2'),
  ]
  expect(people.sort(byClientName).map(({ name, email }) => name?.trim() || email)).toEqual([
    'אורי 2',
    'אורי 10',
    'תמר',
    'a@example.test',
    'b@example.test',
  ])
})

test('the search ignores case, and matches part of the name or of the email address, but never both together', () => {
  const people = [person('Dana לוי', 'dana.l@example.test'), person(null, 'guy@example.test')]
  const found = (text: string) => matching(people, text).length
  expect([' DANA ', 'לוי', 'GUY@', '', 'לוי dana', 'לוי dana.l', 'zz'].map(found)).toEqual([
    1, 1, 1, 2, 1, 0, 0,
  ])
})

describe('unread messages', () => {
  const message = (
    client_email: string,
    created_at: string,
    sender_email = client_email,
    is_ai_reply = false,
  ) => ({
    client_email,
    sender_email,
    is_ai_reply,
    created_at,
  })

  test('are those that the trainee wrote after the coach last saw the chat', () => {
    const messages = [
      message('a', '2026-03-01T10:00:00.5+00:00'),
      message('a', '2026-03-01T09:59:59+00:00'),
      message('a', '2026-03-01T12:00:00+00:00', 'coach'),
      message('b', '2026-01-01T00:00:00+00:00'),
    ]
    // As text, the stored "…00.5+00:00" would come before the device's "…00.400Z".
    expect([...countUnread(messages, { a: '2026-03-01T10:00:00.400Z' }, '')]).toEqual([
      ['a', 1],
      ['b', 1],
    ])
  })

  test('are, in a chat never opened on this device, those since the last reply by a person', () => {
    const messages = [
      message('a', '2026-03-01T12:00:00+00:00'),
      message('a', '2026-03-01T11:00:00+00:00', 'coach', true),
      message('a', '2026-03-01T10:00:00+00:00'),
      message('a', '2026-03-01T09:00:00+00:00', 'deputy'),
      message('a', '2026-03-01T08:00:00+00:00'),
    ]
    expect([...countUnread(messages, {}, '2026-03-01T12:00:00+00:00')]).toEqual([['a', 2]])
  })

  test('stay unread when the coach writes to all trainees without opening the chat', () => {
    const messages = [
      message('a', '2026-03-02T08:00:00+00:00', 'coach'),
      message('a', '2026-03-02T07:00:00+00:00'),
      message('a', '2026-03-01T09:00:00+00:00', 'coach'),
      message('a', '2026-03-01T08:00:00+00:00'),
    ]
    expect([...countUnread(messages, {}, '2026-03-01T09:00:00+00:00')]).toEqual([['a', 1]])
  })
})
