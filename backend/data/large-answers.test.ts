import { EventEmitter } from 'node:events'
import type { ServerResponse } from 'node:http'
import { expect, test } from 'vitest'
import { MB } from '../body.ts'
import { trackUnread } from './large-answers.ts'

test('a client that keeps requesting large answers without reading them loses the oldest, and nobody else does', () => {
  const lost: string[] = []
  const answer = (person: string, name: string, megabytes: number) => {
    const response = new EventEmitter()
    const destroy = () => {
      lost.push(name)
      response.emit('close')
    }
    Object.assign(response, { destroy })
    trackUnread(person, megabytes * MB, response as unknown as ServerResponse)
    return response
  }
  answer('dana', 'hers', 40)
  answer('uri', 'first', 30)
  answer('uri', 'second', 30).emit('close') // Uri has read it
  answer('uri', 'third', 30)
  expect(lost).toEqual([])
  answer('uri', 'fourth', 45)
  expect(lost).toEqual(['first', 'third'])
})
