/**
 * Receives new rows as they are inserted. All channels of a page share one event stream, because browsers allow a site
 * only a few simultaneous requests. If it ends (a tunnel, a sleeping phone, an expired token), it is reopened. It
 * delivers only rows inserted while it is open. The page must load earlier ones, and only once the stream is open, or
 * it would miss a row inserted between loading and listening.
 */
import type { Connection } from './request.ts'
import { withLinksTo } from './storage.ts'

type Row = Record<string, unknown>

interface Channel {
  table: string
  column: string
  value: unknown
  onRow(row: Row): void
  /** Called once new rows are being received. Loads the existing ones. */
  read(): unknown
}

/** Returns a channel's filter, as sent to the server. Several channels may have the same one. */
const choiceOf = ({ table, column, value }: Channel) => JSON.stringify({ table, column, value })

/** In ms. The server sends something every 20 seconds, so after this long without data the connection is dead. */
const SILENCE = 50_000
const LONGEST_WAIT = 15_000
/** How long a channel waits for the stream before it loads its rows anyway, in ms. It loads them again afterwards. */
const TIMEOUT = 1500
/** How long the old stream stays open after a new one has started, in ms. It may still deliver a row. */
const OVERLAP = 3000

export class Listening {
  private readonly channels = new Set<Channel>()
  /** The latest rows received, because two overlapping streams may deliver the same one. */
  private readonly told: string[] = []
  /** The filters of the newest request. */
  private choices = new Set<string>()
  /** The filters for which rows are being received, and the request they belong to. */
  private heard = new Set<string>()
  private hearing: AbortController | undefined
  /** Open requests, newest first. */
  private readonly questions: AbortController[] = []
  private timer: ReturnType<typeof setTimeout> | undefined
  private failures = 0
  /** Whether the stream failed to open in time. New channels then load their rows at once. */
  private isLate = false

  constructor(private readonly connection: Connection) {}

  /**
   * Calls `onRow` with each new row whose column has the filter's value. Calls `read` at the start and after each
   * interruption. Returns a function that closes the channel.
   */
  open(table: string, filter: Row, onRow: (row: Row) => void, read?: () => unknown): () => void {
    const [[column, value] = ['', '']] = Object.entries(filter)
    let isRead = false
    const readNow = () => {
      isRead = true
      return read?.()
    }
    const channel = { table, column, value, onRow, read: readNow }
    this.channels.add(channel)
    const choice = choiceOf(channel)
    if (!this.choices.has(choice)) this.schedule(0)
    const readLate = () => {
      if (isRead || !this.channels.has(channel)) return
      this.isLate = true
      readNow()
    }
    if (this.heard.has(choice) || this.isLate) readNow()
    else setTimeout(readLate, TIMEOUT)
    return () => {
      if (this.channels.delete(channel) && !this.channels.size) this.stop()
    }
  }

  /** Schedules a request, so that several channels opened at once share it. */
  private schedule(delay: number) {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.ask(), delay)
  }

  private async ask() {
    const question = new AbortController()
    const isNewest = () => this.questions[0] === question
    this.questions.unshift(question)
    const choices = new Set([...this.channels].map(choiceOf))
    this.choices = choices
    try {
      const answer = await this.answerTo(question.signal)
      this.letGoOf(2)
      if (isNewest()) this.hear(question, choices)
      setTimeout(() => isNewest() && this.letGoOf(1), OVERLAP)
      for await (const event of eventsOf(answer, () => question.abort())) {
        this.failures = 0
        if (event === 'renew') this.schedule(0)
        else if (event) this.tell(JSON.parse(withLinksTo(this.connection.url, event)))
      }
    } catch {
      // Offline, refused or aborted.
    }
    if (this.hearing === question) this.heard = new Set()
    if (isNewest()) this.schedule(Math.min(1000 * 2 ** this.failures++, LONGEST_WAIT))
    const index = this.questions.indexOf(question)
    if (index >= 0) this.questions.splice(index, 1)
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

  private hear(question: AbortController, choices: Set<string>) {
    const before = this.heard
    this.heard = choices
    this.hearing = question
    this.isLate = false
    for (const channel of [...this.channels]) {
      const choice = choiceOf(channel)
      if (choices.has(choice) && !before.has(choice)) channel.read()
    }
  }

  private stop() {
    clearTimeout(this.timer)
    this.heard = new Set()
    this.choices = new Set()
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
      queueMicrotask(() => channel.onRow(row)) // an error in the page must not end the stream
    }
  }
}

/** Yields the content of each event: a record as JSON text, `renew`, or an empty text for a heartbeat. */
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
