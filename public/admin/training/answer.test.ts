/*
 * Checks that daysOf keeps a video link only if it equals a whole word of the request.
 */
import { expect, test, vi } from 'vitest'
import { daysOf } from './answer.ts'

vi.mock('../ask-for-list.ts', () => ({}))

test('a video link in the AI’s answer counts only if the owner typed exactly that link', () => {
  const request = 'יום רגליים: סקוואט (https://videos.com/squat), לאנג׳'
  const linkKept = (video_url: unknown) =>
    daysOf([{ name: 'רגליים', exercises: [{ name: 'סקוואט', video_url }] }], request)[0]!.exercises[0]!
      .video_url
  expect(linkKept('https://videos.com/squat')).toBe('https://videos.com/squat')
  for (const foreign of ['https://other.example/squat', 'https://videos.co', { toString: 1 }, undefined])
    expect([foreign, linkKept(foreign)]).toEqual([foreign, ''])
})
