/*
 * Serves a ten-byte file through the real page routes and checks status, range header and body for
 * partial, out-of-range and unchanged requests.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { pageRoutes } from './pages.ts'
import { readSettings } from './settings.ts'

test('an exercise’s clip is a video that iPhones can play: they ask for its first bytes, then for the rest', async () => {
  // A new folder gives the clip a new path: files like this are cached by path for the whole
  // process.
  const folder = await mkdtemp(join(tmpdir(), 'pages-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  await mkdir(join(folder, 'videos'))
  await writeFile(join(folder, 'videos/13.mp4'), '0123456789')
  // Reads the folder into memory, so the clip must be written before this.
  const site = await pageRoutes(readSettings({ DATA_DIR: folder }), folder)
  const part = async (headers: Record<string, string> = {}) => {
    const answer = await site.request('/videos/13.mp4', { headers })
    return [answer.status, answer.headers.get('content-range'), await answer.text()]
  }
  const whole = await site.request('/videos/13.mp4')
  expect(whole.headers.get('content-type')).toBe('video/mp4')
  expect(whole.headers.get('accept-ranges')).toBe('bytes')
  expect(whole.headers.get('cache-control')).toContain('max-age=86400')
  expect(await part({ range: 'bytes=0-1' })).toEqual([206, 'bytes 0-1/10', '01'])
  // Both ends are inclusive: an open end becomes 10 - 1 = 9, which leaves eight bytes.
  expect(await part({ range: 'bytes=2-' })).toEqual([206, 'bytes 2-9/10', '23456789'])
  // Start 10 lies past the last byte, 9.
  expect(await part({ range: 'bytes=10-' })).toEqual([416, 'bytes */10', ''])
  expect(await part({ 'if-none-match': whole.headers.get('etag')! })).toEqual([304, null, ''])
})
