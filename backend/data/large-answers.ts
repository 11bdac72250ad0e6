/**
 * Limits the memory that large answers take. An answer stays in memory until the client has read it, and a client can
 * request many and read none. So each answer has a maximum length, and each person a maximum of unread bytes.
 */
import type { ServerResponse } from 'node:http'
import { MB } from '../body.ts'
import { Refusal } from '../refusal.ts'
import type { Statement } from './statement.ts'

/** In bytes. The active plans of a coach with hundreds of trainees stay below this, but not their archives. */
export const LONGEST = 48 * MB
const MOST_UNREAD = 64 * MB
/** In bytes. Answers up to this length fit into the network buffers at once, so they aren't counted. */
const SMALL = MB

/** Makes a statement return nothing if its value is too long. PostgreSQL measures the value before sending it. */
export const withLengthLimit = ({ text, values }: Statement): Statement => ({
  text: `select case when pg_column_size(value) <= ${LONGEST} then value end from (${text}) made (value)`,
  values,
})

export const tooLong = () =>
  new Refusal(413, 'too_long', 'The answer is too long: ask for fewer rows or columns')

interface Unread {
  size: number
  response: ServerResponse
}

/** Answers not fully sent yet, by the person's email address, oldest first. */
const unread = new Map<string, Unread[]>()

/** Tracks an answer until it is sent. If a person has too many unread bytes, cuts off their oldest answers. */
export function trackUnread(person: string, size: number, response: ServerResponse) {
  if (size <= SMALL) return
  const own = [...(unread.get(person) ?? []), { size, response }]
  unread.set(person, own)
  response.once('close', () => {
    const left = unread.get(person)!.filter((other) => other.response !== response)
    if (left.length) unread.set(person, left)
    else unread.delete(person)
  })
  let all = own.reduce((sum, answer) => sum + answer.size, 0)
  for (const oldest of own.slice(0, -1)) {
    if (all <= MOST_UNREAD) return
    all -= oldest.size
    oldest.response.destroy()
  }
}
