/*
 * Tests the title and lines that wordsOf makes from a notification's details, including unknown
 * kinds and malformed data.
 */
import { expect, test } from 'vitest'
import { type Notice, wordsOf } from './notice.ts'

const notice = (data: unknown, client_name: string | null = 'דנה לוי') =>
  ({ client_email: 'dana@example.test', client_name, data }) as Notice

// wordsOf drops empty lines, so the lead without a phone keeps only its note. The missing score in
// the first row shows as 0%.
test.each([
  [{ kind: 'churn_risk', reasons: ['א', 'ב'] }, '🚨 דנה לוי — סיכון נטישה 0%', 'א · ב'],
  [
    { kind: 'payment_claim', is_waiting: true, amount: 2100, method: 'ביט' },
    'דנה לוי',
    '💰 דיווח על תשלום 2,100 ₪ (ביט) — ⏳ לאישור',
  ],
  [
    { kind: 'renewal_due', reason: 'period', days_left: 7, coaching_end: '2027-01-05' },
    'דנה לוי',
    '⏳ הליווי מסתיים ב-5.1.2027',
  ],
  [
    { kind: 'renewal_due', reason: 'period_ended', is_paid: true, coaching_end: '2027-01-05' },
    'דנה לוי',
    '🔴 תקופת הליווי הסתיימה ב-5.1.2027 — החודש הבא כבר שולם, אפשר לחדש',
  ],
  [
    { kind: 'renewal_due', reason: 'low_card', sessions_remaining: 1 },
    'דנה לוי',
    '🎫 נשאר אימון אחד בכרטיסייה',
  ],
  [{ kind: 'new_lead', note: 'לפני החתונה', phone: '' }, '🎯 דנה לוי — פנייה חדשה', 'לפני החתונה'],
  [{ kind: 'of tomorrow' }, 'דנה לוי', '🔔 התראה חדשה. רענן את הדף כדי לראות אותה'],
])('%o gets the text for its kind', (data, title, line) => {
  expect(wordsOf(notice(data))).toMatchObject({ title, lines: [line] })
})

test('a reported payment no longer asks for approval once the coach has decided', () => {
  const claim = notice({ kind: 'payment_claim', is_waiting: false, amount: 480, method: 'ביט' })
  expect(wordsOf(claim).lines).toEqual(['💰 דיווח על תשלום 480 ₪ (ביט) — ✓ טופל'])
})

test('malformed details do not break the list of notifications', () => {
  // With no client name, the title falls back to the part of the address before the "@".
  // 'constructor' exists on every plain object, so the lookup must accept only own keys. An object
  // whose `toString` is a number throws when put into a string, so the details can't be joined
  // unconverted.
  for (const data of [
    null,
    'x',
    [],
    { prs: [null, 7], day_name: {} },
    { kind: 'constructor' },
    { kind: 'churn_risk', reasons: 'x' },
    { kind: 'teacher_withdrew', slot_start: 'x' },
    { kind: 'churn_risk', reasons: [{ toString: 1 }] },
  ])
    expect(wordsOf(notice(data, null)).title).toContain('dana')
})
