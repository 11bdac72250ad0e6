/**
 * What a person may press again is stored once. An answer can get lost after its row was stored: until one has come,
 * the same content goes out under the key of its first press, and the database gives back the row that stands.
 */
import type { Answer, Failure } from '../../backend/client/client.ts'

/** One for each draft, kept beside it: a changed draft, and the next one after an answer, get a new key. */
export function sendOnce() {
  let open: { content: string; entry: string } | null = null
  return async <T>(draft: unknown, send: (entry: string) => PromiseLike<Answer<T>>): Promise<Answer<T>> => {
    const content = JSON.stringify(draft)
    if (open?.content !== content) open = { content, entry: newEntry() }
    const sent = open
    const answer = await send(sent.entry)
    if (open === sent && !(answer.error && isPassing(answer.error))) open = null
    return answer
  }
}

/** One for each whom or what the presses are about: what was not answered for one is not forgotten over another. */
export function sendOnceFor() {
  const all = new Map<string, ReturnType<typeof sendOnce>>()
  return (name: string): ReturnType<typeof sendOnce> => {
    const once = all.get(name) ?? sendOnce()
    all.set(name, once)
    return once
  }
}

/** No answer, or one of a server in trouble: it may have been stored, and later there may be a better one. */
export const isPassing = ({ status }: Failure): boolean => status === 0 || status >= 500

/** Without a safe connection there is no randomUUID. */
export function newEntry(): string {
  const digits = [...crypto.getRandomValues(new Uint8Array(16))].map((byte) =>
    byte.toString(16).padStart(2, '0'),
  )
  return inGroups(digits.join(''))
}

/** The key of what two devices may write at once: made of what it is about, it is the same on both. */
export function entryAbout(about: string): string {
  const sum = (seed: number) =>
    [...about].reduce((sum, letter) => Math.imul(sum ^ letter.codePointAt(0)!, 0x01000193), seed) >>> 0
  const digits = [0x811c9dc5, 0x2f0b4c47, 0x9e3779b9, 0x1b873593]
    .map((seed) => sum(seed).toString(16).padStart(8, '0'))
    .join('')
  return inGroups(digits)
}

const inGroups = (digits: string): string => digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
