/**
 * Makes repeated presses store one row. An answer can get lost after its row was stored. So until an answer comes, the
 * same content is sent with the key of its first press, and the database returns the row that it already has.
 */
import type { Answer, Change, DataOfAll, Failure } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'

/** In ms. A request that fails later has timed out, and nobody should wait that long again. */
const SOON = 5000

/**
 * Create one for each draft and keep it beside the draft. The key changes with the draft's content and after an answer.
 * If the connection breaks, it asks once more for the answer, which the server may still have.
 */
export function sendOnce() {
  let open: { content: string; entry: string } | null = null
  return once

  function once<Data>(change: Change & PromiseLike<Answer<Data>>): Promise<Answer<Data>>
  function once<const All extends readonly Change[]>(changes: All): Promise<Answer<DataOfAll<All>>>
  function once<T>(draft: unknown, send: (entry: string) => PromiseLike<Answer<T>>): Promise<Answer<T>>
  async function once(
    draft: unknown,
    send = (entry: string): PromiseLike<Answer<unknown>> => store(draft as Change | Change[], entry),
  ): Promise<Answer<never>> {
    const content = JSON.stringify(draft)
    if (open?.content !== content) open = { content, entry: newRequestKey() }
    const sent = open
    const started = Date.now()
    let answer = await send(sent.entry)
    if (answer.error?.status === 0 && Date.now() - started < SOON) answer = await send(sent.entry)
    if (open === sent && !isUnanswered(answer)) open = null
    return answer as Answer<never>
  }
}

async function store(changes: Change | Change[], entry: string): Promise<Answer<unknown>> {
  if (Array.isArray(changes)) return sb.transaction(changes, entry)
  const answer = await sb.transaction([changes], entry)
  return answer.error ? answer : { data: answer.data[0], error: null }
}

/** Stores one change. If the answer gets lost, asks once more for it. A change that affects no row is refused. */
export const storeOnce = <Data>(change: Change & PromiseLike<Answer<Data>>): Promise<Answer<Data>> =>
  sendOnce()(change)

/** Keeps a `sendOnce` for each name (a person, a product), so that a press for one doesn't drop another's open key. */
export function sendOnceFor() {
  const all = new Map<string, ReturnType<typeof sendOnce>>()
  return (name: string): ReturnType<typeof sendOnce> => {
    const once = all.get(name) ?? sendOnce()
    all.set(name, once)
    return once
  }
}

/** True for a missing answer or a server error: the change may have been stored, and a retry may succeed. */
export const isTemporary = ({ status }: Failure): boolean => status === 0 || status >= 500

export const isUnanswered = ({ error }: Answer<unknown>): boolean => !!error && isTemporary(error)

/** Returns a random UUID. `crypto.randomUUID` is missing on pages without HTTPS. */
export function newRequestKey(): string {
  const digits = [...crypto.getRandomValues(new Uint8Array(16))].map((byte) =>
    byte.toString(16).padStart(2, '0'),
  )
  return inGroups(digits.join(''))
}

/** Returns the same key for the same `about` on every device, so that two devices writing at once store one row. */
export function requestKeyFor(about: string): string {
  const sum = (seed: number) =>
    [...about].reduce((sum, letter) => Math.imul(sum ^ letter.codePointAt(0)!, 0x01000193), seed) >>> 0
  const digits = [0x811c9dc5, 0x2f0b4c47, 0x9e3779b9, 0x1b873593]
    .map((seed) => sum(seed).toString(16).padStart(8, '0'))
    .join('')
  return inGroups(digits)
}

const inGroups = (digits: string): string => digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
