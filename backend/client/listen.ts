/**
 * New rows as they are written. All channels of a page share one answer of the server that never ends:
 * browsers allow a site only a few requests at a time. Whatever happens to it (a tunnel, a sleeping phone, a
 * token that runs out), it is asked for again; what was written in between is not told later, but that there was a gap is.
 */
import type { Connection } from './request.ts'

type Row = Record<string, unknown>

interface Channel {
  table: string
  column: string
  value: unknown
  onRow(row: Row): void
  /** The line was down for a while: rows may have been missed. */
  onGap?(): void
}

/** What the server is asked for. Many channels may choose the same rows. */
const choiceOf = ({ table, column, value }: Channel) => JSON.stringify({ table, column, value })

/** The server says something every 20 seconds; this long without a word, and the line is dead. */
const SILENCE = 50_000
const LONGEST_WAIT = 15_000
/** A former answer is kept this long beside the new one: a row may still be on its way in it. */
const OVERLAP = 3000

export class Listening {
  private readonly channels = new Set<Channel>()
  /** The latest rows: two answers may tell the same one. */
  private readonly told: string[] = []
  /** What the newest question asks for. */
  private choices = new Set<string>()
  /** The newest first. */
  private readonly questions: AbortController[] = []
  private timer: ReturnType<typeof setTimeout> | undefined
  private failures = 0
  /** The newest question ended without another in its place. */
  private isCut = false

  constructor(private readonly connection: Connection) {}

  /** Calls back with each new row whose column has the filter's value, and gives what closes the channel. */
  open(table: string, filter: Row, onRow: (row: Row) => void, onGap?: () => void): () => void {
    const [[column, value] = ['', '']] = Object.entries(filter)
    const channel = { table, column, value, onRow, onGap }
    this.channels.add(channel)
    if (!this.choices.has(choiceOf(channel))) this.askAnew(0)
    return () => {
      if (this.channels.delete(channel) && !this.channels.size) this.stop()
    }
  }

  /** A page opens several channels at once: they become one question. */
  private askAnew(delay: number) {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.ask(), delay)
  }

  private async ask() {
    const question = new AbortController()
    const isNewest = () => this.questions[0] === question
    this.questions.unshift(question)
    this.choices = new Set([...this.channels].map(choiceOf))
    try {
      const answer = await this.answerTo(question.signal)
      this.letGoOf(2)
      this.tellGap()
      setTimeout(() => isNewest() && this.letGoOf(1), OVERLAP)
      for await (const event of eventsOf(answer, () => question.abort())) {
        this.failures = 0
        if (event === 'renew') this.askAnew(0)
        else if (event) this.tell(JSON.parse(event))
      }
    } catch {
      // Offline, refused, or let go of.
    }
    if (isNewest()) {
      this.isCut = true
      this.askAnew(Math.min(1000 * 2 ** this.failures++, LONGEST_WAIT))
    }
    const place = this.questions.indexOf(question)
    if (place >= 0) this.questions.splice(place, 1)
  }

  private async answerTo(signal: AbortSignal): Promise<ReadableStream<Uint8Array<ArrayBuffer>>> {
    const response = await this.connection.fetch('/realtime/v1/listen', {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: `{"choices":[${[...this.choices]}]}`,
      signal,
    })
    if (!response.ok || !response.body) throw new Error(`HTTP ${response.status}`)
    return response.body
  }

  private tellGap() {
    if (!this.isCut) return
    this.isCut = false
    for (const { onGap } of [...this.channels]) onGap?.()
  }

  private stop() {
    this.isCut = false
    clearTimeout(this.timer)
    this.choices.clear()
    this.letGoOf(0)
  }

  private letGoOf(from: number) {
    for (const question of this.questions.splice(from)) question.abort()
  }

  private tell({ table, row }: { table: string; row: Row }) {
    const name = `${table} ${row.id}`
    if (this.told.includes(name)) return
    if (this.told.push(name) > 100) this.told.shift()
    for (const channel of [...this.channels]) {
      if (channel.table !== table || row[channel.column] !== channel.value) continue
      queueMicrotask(() => channel.onRow(row)) // what fails there is the page’s, and ends no listening
    }
  }
}

/** What the events carry: a record as text, `renew`, or nothing for a sign of life. */
async function* eventsOf(
  body: ReadableStream<Uint8Array<ArrayBuffer>>,
  giveUp: () => void,
): AsyncGenerator<string> {
  const reader = body.pipeThrough(new TextDecoderStream()).getReader()
  let rest = ''
  while (true) {
    const silence = setTimeout(giveUp, SILENCE)
    const { done, value } = await reader.read().finally(() => clearTimeout(silence))
    if (done) return
    const events = (rest + value).split('\n\n')
    rest = events.pop()!
    for (const event of events)
      yield event.startsWith('event: renew') ? 'renew' : event.replace(/^(data: ?|:)/, '')
  }
}
