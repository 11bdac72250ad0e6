/*
 * Passes each address through `withLinksTo` as JSON, the way a response carries it, before asking
 * `isUploadedFile`.
 */
import { expect, test } from 'vitest'
import { withLinksTo } from '../backend/client/storage.ts'
import { isUploadedFile } from './uploaded-file.ts'

const site = 'https://coaching.example'

test.each([
  ['http://localhost:3000/storage/v1/public/client-files/feed/a/1.jpg', true],
  ['https://אימון.example/storage/v1/public/coach-assets/logo.png?t=1', true],
  ['https://evil.example/1.jpg', false],
  ['https://evil.example/x/storage/v1/public/1.jpg', false],
  ['https://evil.example?/storage/v1/public/1.jpg', true],
  ['https://\u0001@evil.example/storage/v1/public/1.jpg', false],
  ['https://evil.example\\/storage/v1/public/1.jpg', false],
  ['HTTPS://evil.example/storage/v1/public/1.jpg', false],
  ['//evil.example/storage/v1/public/1.jpg', false],
  ['javascript:alert(1)', false],
  [null, false],
])('whether pages load %j: %s, and then always from this site', (address, isLoaded) => {
  const received = JSON.parse(withLinksTo(site, JSON.stringify(address)))
  expect(isUploadedFile(received)).toBe(isLoaded)
  if (isLoaded) expect(new URL(received).origin).toBe(site)
})
