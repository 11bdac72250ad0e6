/*
 * Checks the sums and choices behind the list of trainees on plain rows built in the tests, with
 * no backend or screen. The expected values turn on edge cases: blank names, rounding, time zones
 * and missing amounts. Maps are spread into arrays where their entries are compared, so the order
 * in which trainees first appear counts too.
 */
import { describe, expect, test } from 'vitest'
import type { Package } from '../state.ts'
import { debtBalances, newestPackages } from './balances.ts'
import { byClientName, matching } from './order.ts'
import { countUnread } from './unread-count.ts'

const person = (name: string | null, email = 'a@example.test') => ({ name, email })

// The name of two spaces counts as none, so that person is sorted by address. Numbers compare by
// value: 2 stands before 10, though as text "10" would come first.
test('names sort as people read them, and those without a name stand at the end, by address', () => {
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

test('the search finds a part of the name or of the address, in any case, but not across both', () => {
  const people = [person('Dana לוי', 'dana.l@example.test'), person(null, 'guy@example.test')]
  const found = (text: string) => matching(people, text).length
  expect([' DANA ', 'לוי', 'GUY@', '', 'לוי dana', 'zz'].map(found)).toEqual([1, 1, 1, 2, 0, 0])
})

// The charges sum to 100.008, which leaves 0.008 after the payment and rounds to 0.01. Rounding
// each charge to 33.34 first would give 0.02. A null amount counts as 0 but still gives its
// trainee an entry.
test('a debt is rounded once, after summing', () => {
  const transactions = [
    ...Array.from({ length: 3 }, () => ({ client_email: 'a', type: 'charge', amount: 33.336 })),
    { client_email: 'a', type: 'payment', amount: 100 },
    { client_email: 'b', type: 'charge', amount: null },
  ]
  expect([...debtBalances(transactions)]).toEqual([
    ['a', 0.01],
    ['b', 0],
  ])
})

// Package 2 has the later clock time, but 11:30 at +02:00 is 09:30 UTC, before package 1 at 10:00.
// Comparing the texts, or taking the last row, would choose wrongly.
test('the newest package counts, wherever it stands in the answer', () => {
  const made = (id: number, created_at: string) => ({ id, client_email: 'a', created_at }) as Package
  const packages = [
    made(1, '2026-03-01T10:00:00+00:00'),
    made(2, '2026-03-01T11:30:00+02:00'),
    made(3, '2026-02-01T10:00:00Z'),
  ]
  expect(newestPackages(packages).get('a')?.id).toBe(1)
})

describe('unread messages', () => {
  const message = (client_email: string, created_at: string, sender_email = client_email) => ({
    client_email,
    sender_email,
    created_at,
  })

  // Only the message half a second past ten counts for a: one is older than the last look, and one
  // is the coach's own. For b no look is recorded, so even an old message counts.
  test('are those that the trainee wrote after the coach last looked', () => {
    const messages = [
      message('a', '2026-03-01T10:00:00.5+00:00'),
      message('a', '2026-03-01T09:59:59+00:00'),
      message('a', '2026-03-01T12:00:00+00:00', 'coach'),
      message('b', '2026-01-01T00:00:00+00:00'),
    ]
    // As text, the stored "…00.5+00:00" would come before the device's "…00.400Z".
    expect([...countUnread(messages, { a: '2026-03-01T10:00:00.400Z' }, null)]).toEqual([
      ['a', 1],
      ['b', 1],
    ])
  })

  test('are none while his card is open', () => {
    expect(countUnread([message('a', '2026-03-01T10:00:00Z')], {}, 'a').size).toBe(0)
  })
})
