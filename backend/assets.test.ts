/*
 * Runs `shareAssets` on a temporary folder under a faked clock, with each `start` standing for a
 * server whose refresh timer lives until the timers are cleared.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { shareAssets } from './assets.ts'

test('a build that ran for months stays available after an upgrade; one that ended months ago is deleted', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'assets-'))
  // `setTimeout` stays real, so the pause in `months` really passes while file writes finish.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'] })
  onTestFinished(async () => {
    vi.useRealTimers()
    await rm(folder, { recursive: true })
  })
  const start = async (build: string) => {
    await mkdir(join(folder, build, 'assets'), { recursive: true })
    await writeFile(join(folder, build, 'assets', `${build}.js`), '')
    await shareAssets(folder, join(folder, build))
  }
  const kept = () => readdir(join(folder, 'assets'))
  const months = async (count: number) => {
    vi.setSystemTime(Date.now() + count * 31 * 24 * 60 * 60 * 1000)
    // Fires the daily refresh once; without it `old.js` would look 62 days old and be deleted when
    // `new` starts.
    vi.advanceTimersToNextTimer()
    await new Promise((done) => setTimeout(done, 300)) // the files' new timestamps are being written
  }

  await start('old')
  await months(2)
  await start('new')
  expect(await kept()).toEqual(['new.js', 'old.js'])

  vi.clearAllTimers() // both servers stop; this also sets the clock back to the beginning
  // No refresh is left to fire: the files date from about day 63 and the clock shows day 124,
  // beyond the 30 days allowed.
  await months(4)
  await start('next')
  expect(await kept()).toEqual(['next.js'])
})
