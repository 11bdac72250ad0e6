/**
 * Large answers are held in memory until they are sent, and whoever asks decides how many there are and when they are
 * read. So an answer has a longest length, and one person only so many bytes on their way.
 */
import type { ServerResponse } from 'node:http'
import { MB } from '../body.ts'
import { PersonalGates } from '../gate.ts'
import { Refusal } from './refusal.ts'
import type { Statement } from './statement.ts'

/** All plans of a coach with hundreds of trainees, archives included, stay below this. */
const LONGEST = 48 * MB
const MOST_UNREAD = 64 * MB
/** The network's buffers take answers up to this length at once. */
const SMALL = MB
/** No page's answer is as long on an ordinary day. */
const LARGE = 8 * MB

/** The same list, or null when it is too long: it is measured where it is made, and never gets here. */
export const measured = ({ text, values }: Statement): Statement => ({
  text: `select case when pg_column_size(list) <= ${LONGEST} then list end from (${text}) made (list)`,
  values,
})

export const tooLong = () =>
  new Refusal(413, 'too_long', 'The answer is too long: ask for fewer rows or columns')

const MINUTE = 60_000

/** When each person last had a large answer. */
const hadLarge = new Map<string, number>()
const people = new PersonalGates(4)

/** The questions of whoever has just had a large answer are worked on a few at a time. Nobody else waits here. */
export function fewIfLarge<T>(person: string | null, work: () => Promise<T>): Promise<T> {
  const last = person === null ? undefined : hadLarge.get(person)
  if (last === undefined) return work()
  if (Date.now() - last < MINUTE) return people.pass(person!, work)
  hadLarge.delete(person!)
  return work()
}

interface Unread {
  size: number
  response: ServerResponse
}

/** By the person's address, the oldest first. */
const unread = new Map<string, Unread[]>()

/** Notes an answer until it is sent. Whoever asks for more and more without reading loses the oldest. */
export function onItsWay(person: string, size: number, response: ServerResponse) {
  if (size <= SMALL) return
  if (size > LARGE) hadLarge.set(person, Date.now())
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
