/**
 * Limits how many large bodies are processed at once, because each takes several times its length in memory. Rows,
 * photos and visitors' requests have separate limits, so that photo uploads don't delay saving a plan, and visitors
 * don't delay signed-in people.
 *
 * A large body arrives on disk and takes its place in memory only when it is complete. So slow senders delay nobody, and an
 * upload whose connection was lost doesn't delay the next one.
 */
import { randomUUID } from 'node:crypto'
import {
  cutOff,
  KB,
  LONGEST,
  LONGEST_WAIT,
  lengthOf,
  MB,
  refusalIfCutOff,
  textIn,
  tooLong,
  tooSlow,
} from './body.ts'
import { crowded, Limiter, PersonalLimiters } from './limiter.ts'
import { discard, receive, TooLarge, takeText } from './storage/disk.ts'

/** Bodies up to this many bytes never wait. */
const SMALL = 64 * KB
/** How many large bodies may wait when another visitor sends one. */
const MOST_WAITING = 100
/** How many large bodies of visitors may be arriving. They fill the disk until they are complete. */
const MOST_ARRIVING = 500
/** How many large bodies of one person are received or processed at once. Those that never arrive count too. */
const MOST_AT_ONCE = 10

interface Sender {
  dataDir: string
  /** Null for visitors: they have no account, and only share the total capacity. */
  person: string | null
  /** The most bytes they may send. */
  longest?: number
  /** How long the body may take to arrive, in ms. */
  patience?: number
  /** How long nothing of it may arrive, in ms. By default, as long as `patience`. */
  silence?: number
}

export class MemoryLimit {
  private readonly all: Limiter
  private readonly people: PersonalLimiters
  private readonly requests = new PersonalLimiters(MOST_AT_ONCE)
  /** Ends a visitor's upload. The oldest is first. */
  private readonly arriving = new Set<AbortController>()

  /**
   * `size` is the total capacity and `share` the most that one person may use of it, both in bytes. A body longer than
   * `share` counts as `share`, or it could never start.
   */
  constructor(
    size: number,
    private readonly share: number,
  ) {
    this.all = new Limiter(size)
    this.people = new PersonalLimiters(share)
  }

  /** Reads the body, and does the work with its text once there is room for it. */
  async run<T>(request: Request, sender: Sender, work: (body: string) => Promise<T>): Promise<T> {
    const { dataDir, person, longest = LONGEST } = sender
    const length = lengthOf(request, longest)
    if (length > longest) throw tooLong()
    if (length <= SMALL) return work(await textIn(request, longest))

    const runLarge = async () => {
      const id = randomUUID()
      const size = await this.receive(request, sender, id, longest)
      // If the sender left while the request waited, the body ends early without an error.
      if (size < lengthOf(request, 0)) {
        await discard(dataDir, id)
        throw cutOff()
      }
      const room = Math.min(size, this.share)
      const start = () =>
        this.all.run(
          async () => {
            // Reading a long text keeps everybody waiting, so that isn't done for a crowd of visitors who have left.
            if (person === null && request.signal.aborted) {
              await discard(dataDir, id)
              throw cutOff()
            }
            return work(await takeText(dataDir, id))
          },
          { size: room },
        )
      return this.people.run(person, start, room)
    }
    if (person === null && this.all.waiting >= MOST_WAITING) throw crowded()
    return this.requests.run(person, runLarge)
  }

  /** Writes the body to disk and returns its size. */
  private async receive(request: Request, sender: Sender, id: string, longest: number): Promise<number> {
    const { dataDir, person, patience = LONGEST_WAIT, silence = patience } = sender
    const end = new AbortController()
    const tooLate = setTimeout(() => end.abort(tooSlow()), patience)
    const tooSilent = setTimeout(() => end.abort(tooSlow()), silence)
    const heard = new TransformStream<Uint8Array, Uint8Array>({
      transform(part, body) {
        tooSilent.refresh()
        body.enqueue(part)
      },
    })
    if (person === null) {
      this.arriving.add(end)
      const [oldest] = this.arriving
      if (this.arriving.size > MOST_ARRIVING) oldest!.abort(crowded())
    }
    try {
      return await receive(dataDir, id, request.body?.pipeThrough(heard) ?? null, longest, end.signal)
    } catch (error) {
      if (end.signal.aborted) throw end.signal.reason
      throw error instanceof TooLarge ? tooLong() : refusalIfCutOff(error)
    } finally {
      this.arriving.delete(end)
      clearTimeout(tooLate)
      clearTimeout(tooSilent)
    }
  }
}

export const rowsLimit = new MemoryLimit(64 * MB, 4 * MB)
export const photosLimit = new MemoryLimit(200 * MB, 50 * MB)
export const visitorsLimit = new MemoryLimit(24 * MB, 24 * MB)
