/*
 * Runs the row loader and the load queue against requests that the tests script. The loader tests
 * use a fake clock, so long pauses pass at once and request times come out exact. The queue test
 * sits outside that block, uses real timers and ends each job by hand.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { queueLoad } from './load-queue.ts'
import { errorLine, loadRow } from './load-row.ts'

vi.mock('../settings.ts', () => ({ settings: {} }))

describe('reading the coach row', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  const failed = (code: string, status: number) => ({
    data: null,
    error: { code, message: 'no', status },
  })

  /** Returns what happened, in order: the time of each request in seconds, and each token renewal. */
  async function told(...answers: ReturnType<typeof failed>[]) {
    const story: string[] = []
    const start = Date.now()
    const row = loadRow(
      async () => {
        story.push(`${(Date.now() - start) / 1000}`)
        // Once the scripted failures run out the request succeeds, so three failures mean that the
        // fourth request gets the row.
        return answers.shift() ?? { data: 'row', error: null }
      },
      async () => story.push('renewed'),
    )
    // Must come before `row` is awaited: the clock is fake, so the pauses between tries pass only
    // when the timers are run here.
    await vi.runAllTimersAsync()
    return [...story, (await row).data ?? 'failed'].join(' ')
  }

  const future = failed('PGRST303', 401)
  const expired = failed('PGRST301', 401)
  const slow = failed('57014', 500)

  // Request times add up the pauses: 2, 4 and 8 s give 0 2 6 14, and 0.6, 1.2 and 1.8 s give 0 0.6
  // 1.8 3.6. The failure after a renewal is followed by 1.2 s, the pause that belongs to a second
  // try.
  test.each([
    ['a token issued in the future is waited for, never renewed', [future, future, future], '0 2 6 14 row'],
    ['a bad token is renewed immediately, and only once', [expired, expired], '0 renewed 0 1.2 row'],
    [
      'any other failure is retried with growing pauses, four tries in all',
      [slow, slow, slow, slow],
      '0 0.6 1.8 3.6 failed',
    ],
    ['a token that fails only after the first try is not renewed', [slow, expired], '0 0.6 1.8 row'],
  ])('%s', async (_rule, answers, story) => {
    expect(await told(...answers)).toBe(story)
  })

  test('a second request goes out when the first gets no answer', async () => {
    const lost = new Promise<never>(() => {})
    const asked = vi.fn().mockReturnValueOnce(lost).mockResolvedValue({ data: 'row', error: null })
    const row = loadRow(asked, async () => {})
    await vi.advanceTimersByTimeAsync(5000)
    expect((await row).data).toBe('row')
  })

  test('a failure is described in one short line', () => {
    expect(errorLine({ code: '', status: 504, message: 'x'.repeat(500) })).toBe(`504 · ${'x'.repeat(160)}`)
    expect(errorLine({ code: '', status: 0, message: 'Failed to fetch' })).toBe('Failed to fetch')
  })
})

test('at most three loads run at once, in order, and a failed one blocks no other', async () => {
  const started: number[] = []
  const ends: (() => void)[] = []
  const jobs = [0, 1, 2, 3, 4].map((job) =>
    queueLoad(async () => {
      started.push(job)
      await new Promise<void>((end) => ends.push(end))
      if (job === 0) throw new Error('no answer')
      return job
    }),
  )
  const settle = () => new Promise((done) => setTimeout(done))
  await settle()
  expect(started).toEqual([0, 1, 2])
  ends[0]!()
  expect(await jobs[0]).toBeUndefined()
  await settle()
  expect(started).toEqual([0, 1, 2, 3])
  // `ends` holds jobs 0 to 3 here, and ending job 0 again does nothing. Job 4 starts only once a
  // place is free, so its end is added after this loop and called separately.
  for (const end of ends) end()
  await settle()
  ends.at(-1)!()
  expect(await Promise.all(jobs)).toEqual([undefined, 1, 2, 3, 4])
})
