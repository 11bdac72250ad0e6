import { expect, test } from 'vitest'
import { Crowd } from './visitors.ts'

const here = () => new AbortController().signal

test('the newest comes next, those who have left are dropped, and the oldest of too many are refused', async () => {
  const crowd = new Crowd()
  const done: string[] = []
  let finish = () => {}
  const finished = new Promise<void>((end) => {
    finish = end
  })
  const come = (name: string, sender = here(), work = async () => {}) =>
    crowd
      .run(sender, async () => {
        done.push(name)
        await work()
      })
      .catch((error) => error.status ?? 'failed')
  const failing = () => finished.then(() => Promise.reject(new Error('A failed request frees its place too')))
  const first = come('first', here(), failing)
  const old = Array.from({ length: 1002 }, () => come('old'))
  const leaving = new AbortController()
  const left = come('left', leaving.signal)
  const newest = come('newest')
  leaving.abort()
  expect(await Promise.race([left, first])).toBe(400)
  expect(await come('gone', leaving.signal)).toBe(400)
  finish()
  await newest
  expect(done.slice(0, 2)).toEqual(['first', 'newest'])
  expect((await Promise.all(old)).filter((answer) => answer === 429)).toHaveLength(4)
  expect(await first).toBe('failed')
  await come('later')
  expect(done.at(-1)).toBe('later')
})

test('a slow request starts again at a place of its own, and delays no quick one', async () => {
  const crowd = new Crowd()
  const limits: string[] = []
  let finish = () => {}
  const finished = new Promise<void>((end) => {
    finish = end
  })
  const slow = crowd.run(here(), async (timeLimit) => {
    limits.push(timeLimit)
    if (limits.length === 1) throw Object.assign(new Error('canceled'), { code: '57014' })
    await finished
    return 'slow'
  })
  expect(await crowd.run(here(), async () => 'quick')).toBe('quick')
  finish()
  expect([await slow, limits]).toEqual(['slow', ['200ms', '5s']])
})
