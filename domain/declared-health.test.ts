/*
 * Answers yes to one question at a time, so that each question's own effect shows.
 */
import { expect, test } from 'vitest'
import { asksForDoctor } from './declared-health.ts'
import { HEALTH_QUESTIONS } from './health-declaration.ts'

test('every declared condition but an injury calls for a doctor before a new menu', () => {
  const answered = (yes?: string) =>
    Object.fromEntries(HEALTH_QUESTIONS.map((question) => [question, question === yes ? 'כן' : 'לא']))
  const quiet = HEALTH_QUESTIONS.filter((question) => !asksForDoctor(answered(question)))
  // Only the orthopaedic question may stay quiet; another one without that word calls for a
  // doctor.
  expect(quiet).toEqual(['האם יש לך בעיה אורתופדית שעלולה להחמיר במאמץ?'])
  expect([answered(), null, undefined].some(asksForDoctor)).toBe(false)
})
