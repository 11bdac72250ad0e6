/*
 * Checks which addresses a page may use, which of them belong to this site, and how a coach's
 * video is named for storage and download. Both address tables go through `safeVideoAddress`,
 * because `isOwnFile` calls it first.
 */
import { expect, test } from 'vitest'
import { coachVideo } from './coach-video.ts'
import { downloadName, isOwnFile, safeVideoAddress } from './video-address.ts'

test.each([
  ['videos/13.mp4', '/videos/13.mp4'],
  ['thumbs/13.jpg', '/thumbs/13.jpg'],
  ['/storage/v1/public/coach-assets/a.mp4', '/storage/v1/public/coach-assets/a.mp4'],
  ['https://films.test/a.mp4?t=1', 'https://films.test/a.mp4?t=1'],
  ['videos/../login/', ''],
  ['admin.html', ''],
  ['javascript:alert(1)', ''],
  [' java\nscript:alert(1)', ''],
  ['data:text/html,<script>', ''],
  ['https://', ''],
  [null, ''],
])('the address %j becomes %j', (address, used) => {
  expect(safeVideoAddress(address)).toBe(used)
})

// Addresses are judged after parsing. Backslashes count as slashes, text before an @ isn't the
// host, and the scheme and port are part of the origin. An address that `safeVideoAddress` refuses
// becomes `/`, which is in none of the site's folders, so the answer is false.
test.each([
  ['videos/13.mp4', true],
  ['/storage/v1/public/coach-assets/a.mp4', true],
  ['https://coaching.example/videos/13.mp4', true],
  ['HTTPS://Coaching.Example/videos/13.mp4', true],
  ['https://evil.test/videos/x', false],
  ['HTTPS://EVIL.TEST/storage/v1/public/x', false],
  ['//evil.test/videos/x', false],
  ['/\\evil.test/videos/x', false],
  ['\\\\evil.test\\thumbs\\x', false],
  ['https://coaching.example@evil.test/videos/x', false],
  ['https://coaching.example.evil.test/videos/x', false],
  ['https://coaching.example:8443/videos/x', false],
  ['http://coaching.example/videos/x', false],
  ['ftp://coaching.example/videos/x', false],
  ['javascript:alert(1)//videos/', false],
  ['https://coaching.example/videos/../login/', false],
  ['', false],
])('whether %j is a file of this site: %j', (address, isOwn) => {
  expect(isOwnFile(address, 'https://coaching.example/storage/v1/public/coach-assets/')).toBe(isOwn)
})

test.each([
  ['Squat Film.MOV', 'mov'],
  ['סרטון', 'mp4'],
  ['סרטון 2', 'mp4'],
  ['clip', 'clip'],
  ['clip.', 'mp4'],
])('the video %s is stored under an ASCII path ending in %s', (file, extension) => {
  // The time and the random number are passed in, so that the path can be predicted: 0.5 in base
  // 36 is 0.i.
  const video = coachVideo(file, ' סקוואט ', 1700000000000, 0.5)
  expect(video).toEqual({ name: 'סקוואט', path: `coach-exercises/1700000000000_i.${extension}` })
})

test('a video needs an exercise with a name, and its download name is valid on any device', () => {
  expect(coachVideo('a.mp4', ' \u00a0')).toBeNull()
  // The slash is removed, not replaced, so 1/2 becomes 12.
  expect(downloadName('לחיצה 1/2: "חזה"?')).toBe('לחיצה 12 חזה.mp4')
  expect(downloadName('')).toBe('תרגיל.mp4')
})
