/**
 * Stand-ins for the outside services, for development and tests. Each records its requests and answers like the real
 * service, unless it is configured to answer differently, late, or not at all:
 *
 *   const { ai } = standIns(backend.settings)
 *   ai.next({ status: 529, body: { error: { message: 'Overloaded' } } })   // the next request only
 *   ai.always({ after: 5000 })                                             // all requests, until changed
 *   ai.next({ spoil: 'cut', of: 'menu' })                                  // the next menu, cut off in the middle
 *   ai.sent[0].body                                                        // the first recorded request
 */
import { setTimeout as wait } from 'node:timers/promises'
import { onFirstUseFor } from '../../domain/on-first-use.ts'
import type { Settings } from '../settings.ts'
import type { Spoil } from './ai/spoil.ts'
import { aiAnswer, nameOfRequest } from './ai-answers.ts'
import { nationalFoods } from './open-data.ts'
import { keepMail, type SentMail } from './outbox.ts'

export type Service = 'ai' | 'push' | 'mail' | 'formMail' | 'bot' | 'openData'

interface Sent {
  url: string
  headers: Record<string, string>
  body: Record<string, unknown>
}

export interface Reply {
  status?: number
  /** A record, or a text to send unchanged. Default: the service's usual answer. */
  body?: unknown
  /** The delay before the answer, in ms. */
  after?: number
  /** Makes the request fail as if the network were down. */
  unreachable?: boolean
  /** Sends the usual answer with a typical mistake of AI models. */
  spoil?: Spoil
  /** Applies only to this kind of request: "plan", "menu", "photo-plan" and others that docs/developing.md lists. */
  of?: string
}

/** The most characters of requests to keep. A trial copy may run for days, and photos are large. */
const MOST_LETTERS = 30_000_000

const sum = (numbers: number[]) => numbers.reduce((all, one) => all + one, 0)

class StandIn {
  readonly sent: Sent[] = []
  /** The length of each request in `sent`, in characters. */
  private letters: number[] = []
  private once: Reply[] = []
  private told: Reply = {}

  constructor(
    private usual: (body: Sent['body'], spoil: Spoil | undefined, url: string) => unknown,
    private nameOf: (body: Sent['body']) => string = () => '',
  ) {}

  next(reply: Reply) {
    this.once.push(reply)
  }

  always(reply: Reply) {
    this.told = reply
  }

  reset() {
    this.sent.length = 0
    this.letters = []
    this.once = []
    this.told = {}
  }

  async answer(request: Request): Promise<Response> {
    const text = await request.text()
    const sent = { url: request.url, headers: Object.fromEntries(request.headers), body: readRecord(text) }
    this.sent.push(sent)
    this.letters.push(text.length)
    while (this.sent.length > 100 || (this.sent.length > 1 && sum(this.letters) > MOST_LETTERS)) {
      this.sent.shift()
      this.letters.shift()
    }
    const reply = this.replyTo(sent.body)
    if (reply.after) await wait(reply.after)
    if (reply.unreachable) throw new TypeError('fetch failed')
    const body = reply.body ?? (await this.usual(sent.body, reply.spoil, sent.url))
    if (body instanceof Response) return body
    return new Response(typeof body === 'string' ? body : JSON.stringify(body), {
      status: reply.status ?? 200,
      headers: { 'content-type': 'application/json' },
    })
  }

  /** Returns the oldest configured reply that applies to this request. */
  private replyTo(body: Sent['body']): Reply {
    const name = this.nameOf(body)
    const isMeant = ({ of }: Reply) => !of || of === name
    const index = this.once.findIndex(isMeant)
    if (index >= 0) return this.once.splice(index, 1)[0]!
    return isMeant(this.told) ? this.told : {}
  }
}

export type StandIns = Record<Service, StandIn>

/** Returns the stand-ins of an installation. The same settings object always gets the same ones. */
export const standIns = onFirstUseFor(
  (settings: Settings): StandIns => ({
    ai: new StandIn(aiAnswer, nameOfRequest),
    push: new StandIn(() => ({ id: crypto.randomUUID() })),
    mail: new StandIn(async (mail) => {
      await keepMail(settings.dataDir, mail as unknown as SentMail)
      return { id: crypto.randomUUID() }
    }),
    formMail: new StandIn(() => ({ success: true })),
    bot: new StandIn(() => ({ ok: true, result: true })),
    openData: new StandIn((_body, _spoil, url) => nationalFoods(url)),
  }),
)

function readRecord(text: string): Record<string, unknown> {
  try {
    return JSON.parse(text)
  } catch {
    return { text }
  }
}
