/**
 * New rows as they are written. All channels of a page share one answer of the server that never ends:
 * browsers allow a site only a few requests at a time. Whatever happens to it (a tunnel, a sleeping phone, a
 * token that runs out), it is asked for again. Only what is written while the server listens is told; what was written
 * before, the page reads. It is told when: what falls between reading and listening would otherwise show nowhere.
 */
import type { Connection } from './request.ts'
import { withLinksTo } from './storage.ts'

type Row = Record<string, unknown>

interface Channel {
  table: string
  column: string
  value: unknown
  onRow(row: Row): void
  /** From here on every row is told: what there was before is to be read now. */
  read(): unknown
}

/** What the server is asked for. Many channels may choose the same rows. */
const choiceOf = ({ table, column, value }: Channel) => JSON.stringify({ table, column, value })

/** The server says something every 20 seconds; this long without a word, and the line is dead. */
const SILENCE = 50_000
const LONGEST_WAIT = 15_000
/** Who waits for the line before he reads waits no longer than this, and reads once more when it stands. */
const PATIENCE = 1500
/** A former answer is kept this long beside the new one: a row may still be on its way in it. */
const OVERLAP = 3000

export class Listening {
  private readonly channels = new Set<Channel>()
  /** The latest rows: two answers may tell the same one. */
  private readonly told: string[] = []
  /** What the newest question asks for. */
  private choices = new Set<string>()
  /** What the server listens for, and the question that told it so. */
  private heard = new Set<string>()
  private hearing: AbortController | undefined
  /** The newest first. */
  private readonly questions: AbortController[] = []
  private timer: ReturnType<typeof setTimeout> | undefined
  private failures = 0
  /** The line does not come: nobody waits for it any more. */
  private isLate = false

  constructor(private readonly connection: Connection) {}

  /**
   * Calls back with each new row whose column has the filter's value, and gives what closes the channel. `read` is
   * called at the beginning, and after each gap.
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
    if (!this.choices.has(choice)) this.askAnew(0)
    const readLate = () => {
      if (isRead || !this.channels.has(channel)) return
      this.isLate = true
      readNow()
    }
    if (this.heard.has(choice) || this.isLate) readNow()
    else setTimeout(readLate, PATIENCE)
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
    const choices = new Set([...this.channels].map(choiceOf))
    this.choices = choices
    try {
      const answer = await this.answerTo(question.signal)
      this.letGoOf(2)
      if (isNewest()) this.hear(question, choices)
      setTimeout(() => isNewest() && this.letGoOf(1), OVERLAP)
      for await (const event of eventsOf(answer, () => question.abort())) {
        this.failures = 0
        if (event === 'renew') this.askAnew(0)
        else if (event) this.tell(JSON.parse(withLinksTo(this.connection.url, event)))
      }
    } catch {
      // Offline, refused, or let go of.
    }
    if (this.hearing === question) this.heard = new Set()
    if (isNewest()) this.askAnew(Math.min(1000 * 2 ** this.failures++, LONGEST_WAIT))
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
