/*
 * Runs `adminCall` against a faked backend: each status and error text passes through the real
 * wording code, which must put the Hebrew in `error` and keep the server's own words in `reason`.
 */
import { expect, test, vi } from 'vitest'
import { adminCall } from './session.ts'

/**
 * Hoisted, because `vi.mock` moves above the imports and its factory reads this.
 */
const server = vi.hoisted(() => ({ answer: [500, ''] as [status: number, error: string] }))

vi.mock('../backend.ts', () => ({
  sb: { fetch: async () => Response.json({ error: server.answer[1] }, { status: server.answer[0] }) },
}))

test.each<[number, string, string]>([
  [500, 'canceling statement due to statement timeout', 'השרת לא ענה. נסה שוב בעוד רגע.'],
  [400, 'bad input', 'הבקשה לא התקבלה. רענן את הדף ונסה שוב.'],
  [403, 'forbidden', 'אין לך הרשאה לחשבון הזה'],
  [400, 'הכתובת החדשה כבר קיימת במערכת', 'הכתובת החדשה כבר קיימת במערכת'],
])('%i "%s" from the accounts function is told in Hebrew', async (status, said, told) => {
  server.answer = [status, said]
  const answer = await adminCall({ action: 'set_password', email: 'dana@example.test', password: 'secret' })
  expect(answer).toEqual({ error: told, reason: said })
})
