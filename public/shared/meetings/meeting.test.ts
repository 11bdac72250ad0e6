import { expect, test } from 'vitest'
import { linkOf } from './meeting.ts'

test.each([
  [' https://meet.example/a?b=1 ', 'https://meet.example/a?b=1'],
  ['HTTP://localhost:3000', 'HTTP://localhost:3000'],
  ['us02web.zoom.us/j/123?pwd=א', 'https://us02web.zoom.us/j/123?pwd=א'],
  ['Meet.Example:8443', 'https://Meet.Example:8443'],
  ['javascript:alert(1)', undefined],
  ['javascript.example:alert(1)', undefined],
  ['dana@meet.example', undefined],
  ['050.123.4567', undefined],
  ['meet.example קומה 2', undefined],
  ['וואטסאפ', undefined],
  [null, undefined],
])('the place %o opens %o', (place, address) => {
  expect(linkOf(place)).toBe(address)
})
